#pragma once

#include "framework/base/CFile.h"
#include "framework/formats/CFilePlug.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "platform/audio/AudioBuffers.h"

/// Writes files of one format with the encoders of a plug.
class QMGenericWriter : public QMSoundFormatWriter {
public:
    QMGenericWriter(const std::shared_ptr<const CFilePlug> &plug, const CFormatDescriptor &format) :
        _plug(plug), _format(format) {}

    bool setSpeakers(uint32_t mask, int channels) override;
    platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override;
    platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                      int64_t &blockBytes) override;
    platform::Result<> writeBlock(const void *samples, int64_t bytes) override;
    platform::Result<> flush() override;
    platform::Result<> endWriteData() override;
    platform::Result<> endWrite() override;

private:
    platform::Result<> fileResult(const platform::Result<> &step);

    const std::shared_ptr<const CFilePlug> _plug;
    const CFormatDescriptor _format;
    QVariantMap _metadata;
    QMSoundQuality _quality;
    uint32_t _speakers = 0;       ///< the mask for tracks that are stored side by side
    platform::AudioBlock _floats; ///< a buffer for converting blocks that aren't floats
    std::unique_ptr<CFile> _file;
    std::unique_ptr<CSoundEncoder> _encoder; // must be destroyed before _file
};
