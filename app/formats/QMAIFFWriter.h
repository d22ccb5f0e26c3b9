#pragma once

#include "app/formats/QMRingBufferWriter.h"

/// Writes AIFF files, and AIFC files for samples that aren't integers. If the program is killed while it
/// writes, the file opens with the samples recorded so far.
///
/// These files can't be longer than 4 GiB. When a recorder gets the error EFBIG for a block, it can still end
/// the file, and continue with another one.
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
    /// Returns whether this many more incoming frames would make the file too long.
    bool isTooLong(double frames);

    int64_t _framesField = 0; ///< the position of the number of frames
    int64_t _samplesStart = 0;
    int64_t _frameBytes = 0; ///< the size of an incoming frame
};
