#pragma once

#include "platform/base/Result.h"

#include <QCoreApplication>
#include <QVariantMap>
#include <functional>
#include <memory>
#include <vector>

class PeakMeter;
class QMAudioSource;
class QMProcessing;
class QMSoundQuality;
class QMTrack;

/// Writes sound files of one format, on a worker thread. Use a new writer for each file.
///
/// A format implements the five steps from startWriteFile to endWrite, which are called in this order. After
/// a failed step, or when the user cancels, no other step is called: the destructor must release whatever is
/// open. The steps always write a new file, which is deleted unless all of them succeed, so they don't have
/// to clean up. The recorder calls the steps itself.
class QMSoundFormatWriter {
    Q_DECLARE_TR_FUNCTIONS(QMSoundFormatWriter)
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    virtual ~QMSoundFormatWriter() = default;

    /// Both write a new file, and replace the old one when it is complete; otherwise the old file stays
    /// unchanged. They write the tracks in their present state, so the user may continue editing.
    platform::Result<> writeTracks(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                   QMProcessing &task);
    platform::Result<> writeSource(const std::shared_ptr<QMAudioSource> &source, const QString &path,
                                   const QVariantMap &metadata, QMProcessing &task);

    /// Sets a function that both call when the new file is complete. If it returns false, the old file stays,
    /// as after a cancel.
    void setCheck(const std::function<bool()> &mayReplace) { _mayReplace = mayReplace; }

    /// Called first if the blocks contain the channels of several tracks, in the order of WAV files and with
    /// the mask of one. Returns false if the file can't store them separately, and contains a single track or
    /// the mix.
    virtual bool setSpeakers(uint32_t /*mask*/, int /*channels*/) { return false; }
    virtual platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) = 0;
    /// Frames is the length of the sound if it is known, or else 0. The writer may reduce blockBytes.
    virtual platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                              int64_t &blockBytes) = 0;
    /// Writes whole interleaved frames of that quality. Floats are finite, and lie between -1 and 1 unless
    /// keepsOvershoots returns true. The next block is read at the same time.
    virtual platform::Result<> writeBlock(const void *samples, int64_t bytes) = 0;
    /// Called between two blocks to make the sound written so far readable for other programs. Formats that
    /// can't do this do nothing.
    virtual platform::Result<> flush() { return {}; }
    virtual platform::Result<> endWriteData() = 0;
    /// Closes the file, and fails if not all of it could be written.
    virtual platform::Result<> endWrite() = 0;

    /// The number of bits, from 4 to 23, to which floats are dithered before they are passed to writeBlock.
    /// Any other value turns dithering off. Set it before startWriteData returns.
    int ditheringLevel() const { return _ditheringLevel; }
    void setDitheringLevel(int bits) { _ditheringLevel = bits; }

    /// Returns the highest level that was written. Above 1, the file contains clipped samples. Returns 0 if
    /// the file can store any level.
    float peak() const;

    /// Limits floats to the range of the file. Values that aren't finite become 0.
    void limit(float *samples, int64_t count) const;

protected:
    /// Returns true if writeBlock gets floats beyond full scale unchanged, for files whose readers support
    /// them.
    virtual bool keepsOvershoots() const { return false; }

    /// Returns the sound to write: the mix of the tracks, or all their channels if they come from a file that
    /// stored them side by side and this one can do so, too.
    virtual platform::Result<std::shared_ptr<QMAudioSource>> sourceForTracks(const Tracks &tracks,
                                                                             const QVariantMap &metadata);
    /// For formats that store tracks separately: writes the complete new file. The base writes the source
    /// from sourceForTracks.
    virtual platform::Result<> writeNewFile(const Tracks &tracks, const QString &path,
                                            const QVariantMap &metadata, QMProcessing &task);

    /// Passes the whole output of an interleaved source to writeBlock.
    virtual platform::Result<> writeBlocks(QMAudioSource &source, int64_t blockBytes, QMProcessing &task);

private:
    platform::Result<> writeNewFile(const std::shared_ptr<QMAudioSource> &source, const QString &path,
                                    const QVariantMap &metadata, QMProcessing &task);

    platform::Result<> replace(const QString &path,
                               const std::function<platform::Result<>(const QString &file)> &write);

    std::function<bool()> _mayReplace;
    int _ditheringLevel = 0;
    std::shared_ptr<PeakMeter> _meter; ///< null if the file can store any level
};
