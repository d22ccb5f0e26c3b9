#pragma once

#include "framework/formats/CodecTools.h"

/// Writes MP3 files by lame. Markers and artwork are stored in their ID3 tags.
class QMMp3Writer : public QMToolWriter {
public:
    platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override;
    platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                      int64_t &blockBytes) override;
    platform::Result<> endWriteData() override;
    platform::Result<> endWrite() override;

private:
    QStringList arguments(const QMSoundQuality &quality) const;
    QStringList encodingArguments(const QMSoundQuality &quality) const;
    QStringList fullLevel() const;

    QString _path;
    QVariantMap _metadata;
};
