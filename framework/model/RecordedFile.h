#pragma once

#include "framework/model/CTempFile.h"
#include "framework/model/QMSoundQuality.h"
#include "platform/events/Threads.h"

#include <array>
#include <atomic>

/// What a WAV file begins with, up to its samples.
struct [[gnu::packed]] WaveHeader {
    WaveHeader() = default;
    /// The mask tells which speakers the channels are for, where there are more than two.
    WaveHeader(const QMSoundQuality &quality, uint32_t speakers);

    bool isWave() const;
    /// No: another edition of the program wrote it.
    bool hasThisLayout() const;
    /// With so many bytes of other chunks behind them.
    void setLength(int64_t bytesOfSamples, int64_t bytesBehind = 0);
    int64_t bytesBehind() const;

    uint32_t form = 0, formBytes = 0, type = 0;
    // Programs look here when the others can't hold the sizes, and else skip it.
    uint32_t sizes = 0, sizesBytes = 0;
    int64_t longFormBytes = 0, longDataBytes = 0, frames = 0;
    uint32_t tables = 0;
    uint32_t format = 0, formatBytes = 0;
    uint16_t tag = 0, channels = 0;
    uint32_t rate = 0, bytesPerSecond = 0;
    uint16_t frameBytes = 0, bits = 0, extensionBytes = 0;
    std::array<std::byte, 22> extension = {}; ///< or, where the format has none, a chunk that programs skip
    uint32_t data = 0, dataBytes = 0;
};

/// An ID3 tag as WAV files have it behind their samples.
struct TagChunk {
    uint32_t type, bytes;

    static QByteArray with(const QByteArray &tag);
    /// No: the program was killed while it wrote it.
    static bool isWhole(const QByteArray &chunk);
};

/// What the files of a recording have in common, for as long as there is one.
class RecordingFiles : public std::enable_shared_from_this<RecordingFiles> {
public:
    static constexpr const char *Tags = "Temp_Velm_*_*.id3";    ///< number, recording; a TagChunk
    static constexpr const char *Saved = "Temp_Velm_*_*.saved"; ///< the same; says noteSaved()

    RecordingFiles();

    const QString name; ///< says when it began, and differs from that of any other

    /// A crash leaves this ID3 tag beside the samples. The one before goes when it is stored, in the
    /// background.
    void setTag(const QByteArray &tag);
    /// The user has all of it in a file of his own: a crash needn't give it back any more.
    void noteSaved();

private:
    void store(std::unique_ptr<CTempFile> RecordingFiles::*place, const char *extension,
               const QByteArray &content);

    std::atomic<bool> _isSaved = false;
    platform::SerialQueue _storing;
    std::unique_ptr<CTempFile> _tag, _saved; ///< the queue's
};

/// A stretch of a recording, on the disk as it comes. At any time it is a WAV file that every program opens,
/// which is what a crash leaves. Positions count bytes of the samples.
class RecordedFile : public CTempFile {
public:
    static constexpr const char *Names = "Temp_Velm_*_*_*.wav"; ///< number, recording, start in it

    /// Throws a QMStorageError, as all that follows.
    RecordedFile(const std::shared_ptr<const RecordingFiles> &recording, int64_t start,
                 const QMSoundQuality &quality, uint32_t speakers);

    int64_t length() const { return _header.longDataBytes; }
    /// One thread alone adds to the file, and any number of them read what is there.
    void append(const void *samples, int64_t bytes);
    void read(void *to, int64_t position, int64_t bytes);

private:
    const std::shared_ptr<const RecordingFiles> _recording;
    const bool _isUnsigned; ///< as single bytes are in WAV files
    WaveHeader _header;
};
