#pragma once

#include "app/formats/QMRingBufferWriter.h"

/// Writes AIFF files, and AIFC files for samples that are not integers. One that is not finished, because the
/// program was killed, opens with what was recorded.
///
/// They can't be longer than 4 GiB. A recorder that is refused a block for that reason (EFBIG) can still end
/// the file, and goes on with another.
class QMAIFFWriter : public QMRingBufferWriter {
public:
    platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override;
    platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                      int64_t &blockBytes) override;
    platform::Result<> writeBlock(const void *samples, int64_t bytes) override;
    platform::Result<> endWriteData() override;
    platform::Result<> copySamples(const QString &path, bool keepsMarkers, QMProcessing &task) override;

private:
    void writeLengths(int64_t end) override;
    void startForm(quint32 type);
    void writeFormat(quint32 compression);
    /// Whether that many frames, as they come in, would make the file too long.
    bool isTooLong(double frames);

    int64_t _framesField = 0; ///< where the number of frames is to be written
    int64_t _samplesStart = 0;
    int64_t _frameBytes = 0; ///< of what comes in
};
