#pragma once

#include "framework/formats/CodecTools.h"

/// Writes Ogg Opus files through opusenc.
class QMOpusWriter : public QMToolWriter {
public:
    platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override;
    platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                      int64_t &blockBytes) override;
    platform::Result<> endWrite() override;

private:
    QString _path;
    QVariantMap _metadata;
};
