#include "plugins/flac/FlacRuns.h"

#include "framework/base/CFile.h"
#include "plugins/flac/FlacFrame.h"

#include <QThread>
#include <algorithm>
#include <memory>
#include <utility>

namespace {

/// Encoders adjust to the channels every few frames. At usual rates this is a multiple of that interval, so
/// the file is the same as from a single encoder.
constexpr unsigned FramesInRun = 60;
/// The number of additional runs that are filled and written while all cores encode others.
constexpr size_t RunsAhead = 2;

struct Delete {
    void operator()(FLAC__StreamEncoder *encoder) const { FLAC__stream_encoder_delete(encoder); }
};
using Encoder = std::unique_ptr<FLAC__StreamEncoder, Delete>;

void appendBits(QByteArray &bytes, uint64_t value, int count) {
    while (count > 0)
        bytes.append(char(value >> (count -= 8)));
}

} // namespace

FlacRuns::FlacRuns(CFile &file, const std::function<void(FLAC__StreamEncoder *)> &configure) :
    _file(file), _configure(configure) {
    const Encoder encoder(FLAC__stream_encoder_new());
    configure(encoder.get());
    _channels = FLAC__stream_encoder_get_channels(encoder.get());
    _bits = FLAC__stream_encoder_get_bits_per_sample(encoder.get());
    _rate = FLAC__stream_encoder_get_sample_rate(encoder.get());
    _blockFrames = FLAC__stream_encoder_get_blocksize(encoder.get());
    _runSamples = size_t(FramesInRun) * _blockFrames * _channels;
    _runs.resize(size_t(std::max(QThread::idealThreadCount(), 1)) + RunsAhead);
    for (const Run &run : _runs)
        run.done.finish();
    _checked.finish();
}

FlacRuns::~FlacRuns() {
    for (const Run &run : _runs)
        run.done.wait();
}

bool FlacRuns::add(std::span<const FLAC__int32> samples) {
    while (!samples.empty()) {
        std::vector<FLAC__int32> &next = _runs[_next].samples;
        next.reserve(_runSamples);
        const auto some = samples.first(std::min(samples.size(), _runSamples - next.size()));
        next.insert(next.end(), some.begin(), some.end());
        samples = samples.subspan(some.size());
        if (next.size() == _runSamples && !startNext())
            return false;
    }
    return true;
}

bool FlacRuns::finish() {
    bool isWritten = startNext();
    for (size_t others = 1; others < _runs.size(); others++) {
        _next = (_next + 1) % _runs.size();
        isWritten = isWritten && writeNext();
    }
    return isWritten;
}

bool FlacRuns::flush() {
    std::vector<FLAC__int32> &samples = _runs[_next].samples;
    const auto rest = samples.end() - ptrdiff_t(samples.size() % (_blockFrames * _channels));
    const std::vector<FLAC__int32> next(rest, samples.end());
    samples.erase(rest, samples.end());
    return finish() && add(next);
}

/// Starts encoding the run that was filled, and empties the next one.
bool FlacRuns::startNext() {
    Run &run = _runs[_next];
    run.number = _samples / _channels / _blockFrames;
    run.done = platform::Completion();
    _samples += run.samples.size();
    const platform::Completion before = std::exchange(_checked, platform::Completion());
    // The destructor waits for this job.
    platform::async([this, &run, before, checked = _checked, done = run.done] {
        encode(run);
        before.wait();
        addToChecksum(run.samples);
        checked.finish();
        done.finish();
    });
    _next = (_next + 1) % _runs.size();
    return writeNext();
}

/// Waits for the oldest run, and writes its frames.
bool FlacRuns::writeNext() {
    Run &run = _runs[_next];
    run.done.wait();
    if (run.failed)
        return false;
    _file.WriteData(run.frames.constData(), run.frames.size());
    run.frames.resize(0); // keeps the memory
    run.samples.clear();
    _smallest = std::min(_smallest, run.smallest);
    _largest = std::max(_largest, run.largest);
    return true;
}

void FlacRuns::encode(Run &run) const {
    if (run.samples.empty())
        return;
    const Encoder encoder(FLAC__stream_encoder_new());
    _configure(encoder.get());
    run.failed = FLAC__stream_encoder_init_stream(encoder.get(), write, nullptr, nullptr, nullptr, &run) !=
                     FLAC__STREAM_ENCODER_INIT_STATUS_OK ||
                 !FLAC__stream_encoder_process_interleaved(encoder.get(), run.samples.data(),
                                                           uint32_t(run.samples.size() / _channels)) ||
                 !FLAC__stream_encoder_finish(encoder.get());
}

/// Called by the library with a whole frame, or with the data before the first one.
FLAC__StreamEncoderWriteStatus FlacRuns::write(const FLAC__StreamEncoder *, const FLAC__byte bytes[],
                                               size_t count, uint32_t samples, uint32_t, void *data) {
    Run &run = *static_cast<Run *>(data);
    if (samples > 0) {
        const qsizetype before = run.frames.size();
        appendFlacFrame(run.frames, bytes, count, run.number++);
        const auto size = size_t(run.frames.size() - before);
        run.smallest = std::min(run.smallest, size);
        run.largest = std::max(run.largest, size);
    }
    return FLAC__STREAM_ENCODER_WRITE_STATUS_OK;
}

/// Adds samples to the checksum, each with as many bytes as it needs, the lowest first.
void FlacRuns::addToChecksum(std::span<const FLAC__int32> samples) {
    constexpr size_t Most = 1 << 13; // small enough for the cache
    const size_t bytes = (_bits + 7) / 8;
    char packed[4 * Most];
    while (!samples.empty()) {
        const auto some = samples.first(std::min(samples.size(), Most));
        char *to = packed;
        for (const FLAC__int32 sample : some)
            for (size_t byte = 0; byte < bytes; byte++)
                *to++ = char(sample >> (8 * byte));
        _checksum.addData(QByteArrayView(packed, to));
        samples = samples.subspan(some.size());
    }
}

QByteArray FlacRuns::streamInfo() const {
    QByteArray info;
    appendBits(info, _blockFrames, 16);
    appendBits(info, _blockFrames, 16);
    appendBits(info, _largest ? _smallest : 0, 24);
    appendBits(info, _largest, 24);
    appendBits(info,
               uint64_t(_rate) << 44 | uint64_t(_channels - 1) << 41 | uint64_t(_bits - 1) << 36 |
                   _samples / _channels,
               64);
    return info + _checksum.result();
}
