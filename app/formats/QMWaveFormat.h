#pragma once

#include "framework/formats/QMSoundFormat.h"

/// WAV files, and RF64 files, which are the same but may be longer than 4 GiB.
class QMWaveFormat : public QMSoundFormat {
    Q_DECLARE_TR_FUNCTIONS(QMWaveFormat)
public:
    QString formatName() const override { return "WAVE"; }
    QString localizedFormatName() const override { return tr("WAV"); }
    QString defaultExtension() const override { return "wav"; }
    QStringList validExtensions() const override { return {"wav", "wave", "bwf", "amb", "riff", "rf64"}; }
    std::vector<uint32_t> fileTypes() const override;

    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override;

    /// How to write, as the user chose it: what QMRingBufferWriter needs, and "saveMetadata".
    static QVariantMap settingsFromMetadata(const QVariantMap &metadata);
    static void putSettings(const QVariantMap &settings, QVariantMap &metadata);
};
