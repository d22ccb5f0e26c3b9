#pragma once

#include "framework/formats/QMSoundFormat.h"

/// MPEG audio, mostly MP3, which lame writes and mpg123 reads.
class QMMp3Format : public QMSoundFormat {
    Q_DECLARE_TR_FUNCTIONS(QMMp3Format)
public:
    QString formatName() const override { return "Mp3 (LAME)"; }
    QString localizedFormatName() const override { return tr("MP3"); }
    QString defaultExtension() const override { return "mp3"; }
    QStringList validExtensions() const override { return {"mp3", "mp2", "mus2"}; }
    std::vector<uint32_t> fileTypes() const override;
    Properties properties() const override;

    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;

    using QMSoundFormat::settingsForMetadata;
    bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const override;
    QVariantMap metadataForFile(const QString &path) const override;
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override;

protected:
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override;
};
