#pragma once

#include "app/formats/PlainFormat.h"

/// The formats WAV, RF64 and BW64. The latter two have the same structure, but can be longer than 4 GiB.
class QMWaveFormat : public PlainFormat {
    Q_DECLARE_TR_FUNCTIONS(QMWaveFormat)
public:
    QString formatName() const override { return "WAVE"; }
    QString localizedFormatName() const override { return tr("WAV"); }
    QString defaultExtension() const override { return "wav"; }
    QStringList validExtensions() const override { return {"wav", "wave", "bwf", "amb", "riff", "rf64"}; }
    std::vector<uint32_t> fileTypes() const override;

    bool recognises(QByteArrayView beginning) const override;

    QStringList otherTags() const override;
    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;

protected:
    QString codecKey() const override { return "QMWaveCodecID"; }
    QString settingsName() const override { return "QMWaveDefaultSettings"; }
};
