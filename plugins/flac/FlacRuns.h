#pragma once

#include "platform/events/Threads.h"

#include <FLAC/stream_encoder.h>
#include <QByteArray>
#include <QCryptographicHash>
#include <functional>
#include <span>
#include <vector>

class CFile;

/// Encodes the frames of a FLAC file on all cores. Each run of frames has an encoder of its own; this class
/// then numbers the frames and appends them to the file.
class FlacRuns {
public:
    /// The function sets the parameters of an encoder.
    FlacRuns(CFile &file, const std::function<void(FLAC__StreamEncoder *)> &configure);
    ~FlacRuns();

    /// These return false if an encoder has failed. Samples are interleaved.
    bool add(std::span<const FLAC__int32> samples);
    bool finish();
    /// Writes all frames that are complete. More can be added then.
    bool flush();

    /// Returns the first block of the file. Call this after finish().
    QByteArray streamInfo() const;

private:
    struct Run {
        std::vector<FLAC__int32> samples;
        QByteArray frames;
        size_t smallest = SIZE_MAX, largest = 0; ///< the smallest and the largest frame in bytes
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

    std::vector<Run> _runs; ///< used in turn: one is filled while earlier ones are encoded
    size_t _next = 0;       ///< the run that is being filled
    /// Completed when the samples of the previous run are included in the checksum.
    platform::Completion _checked;
    QCryptographicHash _checksum{QCryptographicHash::Md5};
    uint64_t _samples = 0; ///< in all runs that were started
    size_t _smallest = SIZE_MAX, _largest = 0;
};
