#pragma once

#include "framework/model/CTempFile.h"
#include "framework/model/QMSoundQuality.h"
#include "platform/events/Threads.h"

#include <array>
#include <atomic>

/// The beginning of a WAV file, up to its samples.
struct [[gnu::packed]] WaveHeader {
    WaveHeader() = default;
    /// Speakers is the mask of the channels, if there are more than two.
    WaveHeader(const QMSoundQuality &quality, uint32_t speakers);

    bool isWave() const;
    /// Returns false if the file was written by another version of the program.
    bool hasThisLayout() const;
    /// Sets the lengths of the samples and of the chunks behind them.
    void setLength(int64_t bytesOfSamples, int64_t bytesBehind = 0);
    int64_t bytesBehind() const;

    uint32_t form = 0, formBytes = 0, type = 0;
    // The "ds64" chunk, which programs read if the other fields can't hold the sizes, and otherwise skip.
    uint32_t sizes = 0, sizesBytes = 0;
    int64_t longFormBytes = 0, longDataBytes = 0, frames = 0;
    uint32_t tables = 0;
    uint32_t format = 0, formatBytes = 0;
    uint16_t tag = 0, channels = 0;
    uint32_t rate = 0, bytesPerSecond = 0;
    uint16_t frameBytes = 0, bits = 0, extensionBytes = 0;
    /// The extension of the format, or if it has none, a chunk that programs skip.
    std::array<std::byte, 22> extension = {};
    uint32_t data = 0, dataBytes = 0;
};

/// An ID3 tag in the form in which WAV files contain it behind their samples.
struct TagChunk {
    uint32_t type, bytes;

    static QByteArray with(const QByteArray &tag);
    /// Returns false if the program was killed while it wrote the chunk.
    static bool isWhole(const QByteArray &chunk);
};

/// The state that all files of a recording share, for as long as any of them exists.
class RecordingFiles : public std::enable_shared_from_this<RecordingFiles> {
public:
    /// The names of files with a TagChunk. They contain the number and the name of the recording.
    static constexpr const char *Tags = "Temp_Velm_*_*.id3";
    /// The names of files that mark a recording as saved, with the same parts.
    static constexpr const char *Saved = "Temp_Velm_*_*.saved";

    RecordingFiles();

    const QString name; ///< contains the time when the recording began, and is unique

    /// Stores an ID3 tag beside the samples, in case of a crash. This happens in the background, and the
    /// previous tag is deleted afterwards.
    void setTag(const QByteArray &tag);
    /// Notes that the user has saved the whole recording, so that it needn't be restored after a crash.
    void noteSaved();

private:
    void store(std::unique_ptr<CTempFile> RecordingFiles::*place, const char *extension,
               const QByteArray &content);

    std::atomic<bool> _isSaved = false;
    platform::SerialQueue _storing;
    std::unique_ptr<CTempFile> _tag, _saved; ///< used by the queue
};

/// A part of a recording, written to the disk as it arrives. It is a valid WAV file at any time, also after a
/// crash. Positions are in bytes of the samples.
class RecordedFile : public CTempFile {
public:
    /// The names of the files: they contain the number, the recording, and the position of the part in it.
    static constexpr const char *Names = "Temp_Velm_*_*_*.wav";

    /// Throws a QMStorageError, like the following functions.
    RecordedFile(const std::shared_ptr<const RecordingFiles> &recording, int64_t start,
                 const QMSoundQuality &quality, uint32_t speakers);

    int64_t length() const { return _header.longDataBytes; }
    /// Only one thread may append, while any number of threads read.
    void append(const void *samples, int64_t bytes);
    void read(void *to, int64_t position, int64_t bytes);

private:
    const std::shared_ptr<const RecordingFiles> _recording;
    const bool _isUnsigned; ///< single bytes are unsigned in WAV files
    WaveHeader _header;
};
