#pragma once

#include "framework/formats/QMSoundFormat.h"

/// The base of formats with plain samples. They differ in the structure of their files, and share the dialog
/// in which the user chooses the samples' format.
class PlainFormat : public QMSoundFormat {
    Q_DECLARE_TR_FUNCTIONS(PlainFormat)
public:
    Properties properties() const override { return {.hasSettings = true, .canEditMetadata = true}; }
    using QMSoundFormat::settingsForMetadata;
    bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const override;
    QStringList encodingKeys() const override;
    std::optional<QVariantMap> metadataForFile(const QString &path) const override;
    SoundEncoding encodingFor(const QVariantMap &metadata, const QMSoundQuality &quality) const override;
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override;

    /// Returns the user's settings for writing: "formatID" (a code that SampleDecoder knows, or none for
    /// linear PCM), "bitdepth", "dither", "resample", "resampleRate" and "saveMetadata".
    QVariantMap settingsFromMetadata(const QVariantMap &metadata) const;
    /// Returns the supported codecs besides linear PCM, as SampleDecoder names them.
    virtual std::vector<uint32_t> codecs() const;
    virtual void putSettings(const QVariantMap &settings, QVariantMap &metadata) const;

protected:
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override;

    virtual QString codecKey() const = 0; ///< the key of "formatID" in the metadata
    /// The name under which the user defaults store the dialog's presets.
    virtual QString settingsName() const = 0;
};
