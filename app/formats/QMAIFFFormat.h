#pragma once

#include "app/formats/PlainFormat.h"

/// AIFF files, and AIFC files, which are the same with other samples than integers.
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
    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;
    std::vector<uint32_t> codecs() const override;
    /// Linear PCM is kept as a choice, too.
    void putSettings(const QVariantMap &settings, QVariantMap &metadata) const override;

protected:
    QString codecKey() const override { return "QMCodecID"; }
    QString settingsName() const override { return "QMAIFFDefaultSettings"; }
};
