#pragma once

#include "plugins/ffmpeg/MediaKind.h"

/// A kind of file that ffmpeg reads and writes. Its tags can be changed without encoding the sound again.
class QMAVFormat : public QMCodecFormat {
    Q_DECLARE_TR_FUNCTIONS(QMAVFormat)
public:
    explicit QMAVFormat(const MediaKind &kind) : QMCodecFormat(kind.format), _kind(kind) {}

    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;
    bool keepsFilm(const QVariantMap &metadata) const override { return _kind.keepsFilm(metadata); }
    bool recognises(QByteArrayView beginning) const override { return _kind.recognises(beginning); }
    bool recognisesNamed(QByteArrayView beginning) const override {
        return _kind.recognisesNamed ? _kind.recognisesNamed(beginning) : recognises(beginning);
    }
    std::optional<QVariantMap> metadataForFile(const QString &path) const override;
    SoundEncoding encodingFor(const QVariantMap &metadata, const QMSoundQuality &quality) const override;
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override;

protected:
    bool editSettings(QVariantMap &settings) const override;
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override;
    platform::Result<> checkCopy(const QString &path, const QString &copy, QMProcessing &task) const override;

private:
    const MediaKind _kind;
};
