#pragma once

#include "platform/events/Threads.h"

#include <FLAC/stream_encoder.h>
#include <QByteArray>
#include <QCryptographicHash>
#include <functional>
#include <span>
#include <vector>

class CFile;

/// Encodes the frames of a FLAC file on all cores. Runs of them have an encoder each; here they get their
/// numbers and come into the file, behind what is there.
class FlacRuns {
public:
    /// The function says to an encoder how the file is to be.
    FlacRuns(CFile &file, const std::function<void(FLAC__StreamEncoder *)> &configure);
    ~FlacRuns();

    /// Interleaved frames. Both return false when an encoder failed.
    bool add(std::span<const FLAC__int32> samples);
    bool finish();

    /// The file's first block, once all is finished.
    QByteArray streamInfo() const;

private:
    struct Run {
        std::vector<FLAC__int32> samples;
        QByteArray frames;
        size_t smallest = SIZE_MAX, largest = 0; ///< bytes of a frame
        uint64_t number = 0;                     ///< of the next frame
        bool failed = false;
        platform::Completion done;
    };

    bool startNext();
    bool writeNext();
    void encode(Run &run) const;
    void addToChecksum(std::span<const FLAC__int32> samples);
    static FLAC__StreamEncoderWriteStatus write(const FLAC__StreamEncoder *, const FLAC__byte bytes[],
                                                size_t count, uint32_t samples, uint32_t, void *data);

    CFile &_file;
    const std::function<void(FLAC__StreamEncoder *)> _configure;
    unsigned _channels, _bits, _rate, _blockFrames;
    size_t _runSamples;

    std::vector<Run> _runs;        ///< used in turn: one is filled, while those before it are encoded
    size_t _next = 0;              ///< the one that is filled
    platform::Completion _checked; ///< of the run before that: all its samples are in the checksum
    QCryptographicHash _checksum{QCryptographicHash::Md5};
    uint64_t _samples = 0; ///< of the runs that were started
    size_t _smallest = SIZE_MAX, _largest = 0;
};
