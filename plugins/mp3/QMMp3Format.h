#pragma once

#include "framework/formats/QMCodecFormat.h"

/// MPEG audio, mostly MP3. Files are written by lame and read by mpg123.
class QMMp3Format : public QMCodecFormat {
    Q_DECLARE_TR_FUNCTIONS(QMMp3Format)
public:
    QMMp3Format();

    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;

    bool recognises(QByteArrayView beginning) const override;
    QStringList encodingKeys() const override;

    using QMSoundFormat::settingsForMetadata;
    bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const override;
    std::optional<QVariantMap> metadataForFile(const QString &path) const override;

protected:
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override;
};
