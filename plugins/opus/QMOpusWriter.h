#pragma once

#include "framework/formats/CodecTools.h"
#include "framework/formats/QMCodecFormat.h"

/// Writes Ogg Opus files by opusenc, and then adds their comments.
class QMOpusWriter : public QMToolWriter {
public:
    explicit QMOpusWriter(const CFormatDescriptor &format) : _format(format) {}

    bool setSpeakers(uint32_t mask, int channels) override;
    platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override;
    platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                      int64_t &blockBytes) override;
    platform::Result<> endWrite() override;

private:
    int bitRateFor(int channels) const; ///< returns kbit/s

    const CFormatDescriptor _format;
    QString _path;
    QVariantMap _metadata;
    double _rate = 0;
};
