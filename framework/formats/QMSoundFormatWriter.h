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

/// Writes sound files of one format. One writer writes one file, on a worker's thread.
///
/// A format implements the five steps from startWriteFile to endWrite, which are called in this order. After
/// a step that failed, or when the user cancels, no other is called: the destructor lets go of what is open.
/// Files need no care then, as the steps always write a new one that is thrown away unless all went well.
/// The recorder calls the steps itself.
class QMSoundFormatWriter {
    Q_DECLARE_TR_FUNCTIONS(QMSoundFormatWriter)
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    virtual ~QMSoundFormatWriter() = default;

    /// Both put the new file in the place of an old one once it is complete, and leave the old one alone
    /// otherwise. The tracks are written as they are now: the user may go on editing them.
    platform::Result<> writeTracks(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                   QMProcessing &task);
    platform::Result<> writeSource(const std::shared_ptr<QMAudioSource> &source, const QString &path,
                                   const QVariantMap &metadata, QMProcessing &task);

    /// Is asked by both when the new file is complete. No: the old one stays, as after a cancel.
    void setCheck(const std::function<bool()> &mayReplace) { _mayReplace = mayReplace; }

    /// Comes first where blocks have the channels of several tracks, in the order of WAV files and with the
    /// mask of one. No: the file has no places for them, and holds one track, or their mix.
    virtual bool setSpeakers(uint32_t /*mask*/, int /*channels*/) { return false; }
    virtual platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) = 0;
    /// As many frames as can be told beforehand, or 0. The writer may ask for smaller blocks.
    virtual platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                              int64_t &blockBytes) = 0;
    /// Whole interleaved frames of that quality. Floats are finite, and lie between -1 and 1 unless
    /// keepsOvershoots. The next block is read meanwhile.
    virtual platform::Result<> writeBlock(const void *samples, int64_t bytes) = 0;
    /// Between two blocks: other programs can read what has been written so far. Formats that can't do it
    /// leave it to the end.
    virtual platform::Result<> flush() { return {}; }
    virtual platform::Result<> endWriteData() = 0;
    /// Closes the file, and tells whether all of it could be written.
    virtual platform::Result<> endWrite() = 0;

    /// Bits to which floats are dithered before they come to writeBlock, 4 to 23; otherwise not at all. To be
    /// set before startWriteData returns.
    int ditheringLevel() const { return _ditheringLevel; }
    void setDitheringLevel(int bits) { _ditheringLevel = bits; }

    /// The highest level of what was written. Above 1, the file has it cut off. 0: nothing was too loud for
    /// it.
    float peak() const;

    /// Holds floats to what the file can have. What is not a finite number becomes silence.
    void limit(float *samples, int64_t count) const;

protected:
    /// Yes: floats beyond full scale come to writeBlock as they are, for files whose readers can bear them.
    virtual bool keepsOvershoots() const { return false; }

    /// What of the tracks goes into the file: their mix, unless they lay side by side in the one that they
    /// come from and have places here, too.
    virtual platform::Result<std::shared_ptr<QMAudioSource>> sourceForTracks(const Tracks &tracks,
                                                                             const QVariantMap &metadata);
    /// For formats that keep tracks apart: writes all of a new file. Otherwise it gets that source.
    virtual platform::Result<> writeNewFile(const Tracks &tracks, const QString &path,
                                            const QVariantMap &metadata, QMProcessing &task);

    /// Gives all that an interleaved source delivers to writeBlock.
    virtual platform::Result<> writeBlocks(QMAudioSource &source, int64_t blockBytes, QMProcessing &task);

private:
    platform::Result<> writeNewFile(const std::shared_ptr<QMAudioSource> &source, const QString &path,
                                    const QVariantMap &metadata, QMProcessing &task);

    platform::Result<> replace(const QString &path,
                               const std::function<platform::Result<>(const QString &file)> &write);

    std::function<bool()> _mayReplace;
    int _ditheringLevel = 0;
    std::shared_ptr<PeakMeter> _meter; ///< null: nothing is too loud for the file
};
