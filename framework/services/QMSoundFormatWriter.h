#pragma once

#include "platform/base/Result.h"

#include <QVariantMap>
#include <memory>
#include <vector>

class QMAudioSource;
class QMProcessing;
class QMSoundQuality;
class QMTrack;

/// Writes sound files of one format. One writer writes one file.
///
/// Formats implement the small steps, which are called in this order: startWriteFile; then for each stretch
/// of samples (one a track where canWriteMultichannel, else a single one) startWriteData, writeBlock again
/// and again, endWriteData; and endWrite, which is called also when something failed before. No file remains
/// of a failure.
class QMSoundFormatWriter {
public:
    virtual ~QMSoundFormatWriter() = default;

    platform::Result<> writeTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks, const QString &path,
                                   const QVariantMap &metadata, QMProcessing &task);
    platform::Result<> writeSource(const std::shared_ptr<QMAudioSource> &source, const QString &path,
                                   const QVariantMap &metadata, QMProcessing &task);

    virtual platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) = 0;
    /// As many frames as can be told beforehand. The writer may ask for smaller blocks.
    virtual platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                              int64_t &blockBytes) = 0;
    virtual platform::Result<> startWriteTrack(const QMTrack &track, int64_t &blockBytes);
    /// Interleaved frames. Floats lie between -1 and 1.
    virtual platform::Result<> writeBlock(const void *samples, int64_t bytes) = 0;
    virtual platform::Result<> endWriteData() = 0;
    virtual platform::Result<> endWriteTrack() { return endWriteData(); }
    virtual platform::Result<> endWrite() = 0;

    /// Yes: each track becomes a track of the file. No: they are mixed.
    virtual bool canWriteMultichannel() const { return true; }

    /// Bits to which floats are dithered before they come to writeBlock; 0: not at all.
    int ditheringLevel() const { return _ditheringLevel; }
    void setDitheringLevel(int bits) { _ditheringLevel = bits; }

private:
    int _ditheringLevel = 0;
};
