#pragma once

#include "app/formats/PlainFormat.h"
#include "framework/formats/MetadataKeys.h"

/// The format AU of Sun and NeXT computers: a short header with a few lines of text, followed by the samples.
class QMAUFormat : public PlainFormat {
    Q_DECLARE_TR_FUNCTIONS(QMAUFormat)
public:
    QString formatName() const override { return "NeXT-AudioFile"; }
    QString localizedFormatName() const override { return tr("Sun / NeXT"); }
    QString defaultExtension() const override { return "au"; }
    QStringList validExtensions() const override { return {"au", "ulaw", "snd"}; }
    std::vector<uint32_t> fileTypes() const override;
    bool recognises(QByteArrayView beginning) const override { return beginning.startsWith(".snd"); }
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override;

    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;

protected:
    QString codecKey() const override { return key::CodecId; }
    QString settingsName() const override { return "QMAIFFDefaultSettings"; }
};
