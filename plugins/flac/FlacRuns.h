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
        QByteArray frames;
        size_t smallest = SIZE_MAX, largest = 0; ///< bytes of a frame
        uint64_t number = 0;                     ///< of the next frame
        bool failed = false;
    };
    static FLAC__StreamEncoderWriteStatus write(const FLAC__StreamEncoder *, const FLAC__byte bytes[],
                                                size_t count, uint32_t samples, uint32_t, void *run);
    void startBatch();
    bool finishBatch();
    void encode(size_t run);
    void addToChecksum();

    CFile &_file;
    const std::function<void(FLAC__StreamEncoder *)> _configure;
    unsigned _channels, _bits, _rate, _blockFrames; ///< as configured
    size_t _runSamples;
    std::vector<FLAC__int32> _next;  ///< what comes into the next batch
    std::vector<FLAC__int32> _batch; ///< what is encoded meanwhile
    std::vector<Run> _runs;          ///< of that
    platform::Completion _encoded;
    uint64_t _samples = 0; ///< of all channels, before that batch
    size_t _smallest = SIZE_MAX, _largest = 0;
    QCryptographicHash _checksum{QCryptographicHash::Md5};
    std::vector<char> _checked;
};
