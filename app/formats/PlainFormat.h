#pragma once

#include "framework/formats/QMSoundFormat.h"

/// The base of formats whose files hold plain samples. They differ in how these are wrapped, and the user
/// chooses for all of them in the same dialog what the samples are.
class PlainFormat : public QMSoundFormat {
    Q_DECLARE_TR_FUNCTIONS(PlainFormat)
public:
    Properties properties() const override { return {.hasSettings = true, .canEditMetadata = true}; }
    using QMSoundFormat::settingsForMetadata;
    bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const override;
    QStringList encodingKeys() const override { return {"QMCodecID", "QMWaveCodecID"}; }
    std::optional<QVariantMap> metadataForFile(const QString &path) const override;
    SoundEncoding encodingFor(const QVariantMap &metadata, const QMSoundQuality &quality) const override;
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override;

    /// How to write, as the user chose it: "formatID" (a code that SampleDecoder knows, or none for linear
    /// PCM), "bitdepth", "dither", "resample", "resampleRate" and "saveMetadata".
    QVariantMap settingsFromMetadata(const QVariantMap &metadata) const;
    /// Returns what samples can be beside linear PCM, by the names that SampleDecoder has.
    virtual std::vector<uint32_t> codecs() const;
    virtual void putSettings(const QVariantMap &settings, QVariantMap &metadata) const;

protected:
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override;

    virtual QString codecKey() const = 0;     ///< of "formatID" in the metadata
    virtual QString settingsName() const = 0; ///< under which the user defaults keep the dialog's presets
};
