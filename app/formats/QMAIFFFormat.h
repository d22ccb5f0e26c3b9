#pragma once

#include "app/formats/PlainFormat.h"
#include "framework/formats/MetadataKeys.h"

/// The formats AIFF and AIFC. AIFC files have the same structure, but can contain other samples than
/// integers.
class QMAIFFFormat : public PlainFormat {
    Q_DECLARE_TR_FUNCTIONS(QMAIFFFormat)
public:
    QString formatName() const override { return "AIFF"; }
    QString localizedFormatName() const override { return tr("AIFF"); }
    QString defaultExtension() const override { return "aif"; }
    QStringList validExtensions() const override { return {"aif", "aifc", "aiff", "cdda", "form"}; }
    std::vector<uint32_t> fileTypes() const override;
    bool recognises(QByteArrayView beginning) const override;

    QStringList otherTags() const override;
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override;
    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;
    std::vector<uint32_t> codecs() const override;
    /// Also stores the choice of linear PCM.
    void putSettings(const QVariantMap &settings, QVariantMap &metadata) const override;

protected:
    QString codecKey() const override { return key::CodecId; }
    QString settingsName() const override { return "QMAIFFDefaultSettings"; }
};
