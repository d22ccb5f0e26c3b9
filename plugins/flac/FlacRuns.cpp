#include "plugins/flac/FlacRuns.h"

#include "framework/base/CFile.h"
#include "plugins/flac/FlacFrame.h"

#include <QThread>
#include <algorithm>
#include <memory>
#include <utility>

namespace {

/// Encoders look again at the channels every few frames. At usual rates this is a multiple of that, so that
/// the file is the same as from one encoder.
constexpr unsigned FramesInRun = 60;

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
    _encoded.finish();
}

FlacRuns::~FlacRuns() { _encoded.wait(); }

bool FlacRuns::add(std::span<const FLAC__int32> samples) {
    const size_t most = _runSamples * size_t(std::max(QThread::idealThreadCount(), 1));
    while (!samples.empty()) {
        const auto some = samples.first(std::min(samples.size(), most - _next.size()));
        _next.insert(_next.end(), some.begin(), some.end());
        samples = samples.subspan(some.size());
        if (_next.size() == most) {
            if (!finishBatch())
                return false;
            startBatch();
        }
    }
    return true;
}

bool FlacRuns::finish() {
    if (!finishBatch())
        return false;
    startBatch();
    return finishBatch();
}

void FlacRuns::startBatch() {
    std::swap(_batch, _next);
    _next.clear();
    _runs.assign((_batch.size() + _runSamples - 1) / _runSamples, {});
    _encoded = platform::Completion();
    platform::async([this, encoded = _encoded] { // which the destructor waits for
        platform::parallel(int(_runs.size()) + 1, [this](int part) {
            if (part == 0)
                addToChecksum();
            else
                encode(size_t(part - 1));
        });
        encoded.finish();
    });
}

/// Writes what has been encoded.
bool FlacRuns::finishBatch() {
    _encoded.wait();
    _samples += std::exchange(_batch, {}).size();
    for (const Run &run : std::exchange(_runs, {})) {
        if (run.failed)
            return false;
        _file.WriteData(run.frames.constData(), run.frames.size());
        _smallest = std::min(_smallest, run.smallest);
        _largest = std::max(_largest, run.largest);
    }
    return true;
}

void FlacRuns::encode(size_t index) {
    Run &run = _runs[index];
    const size_t start = index * _runSamples, count = std::min(_runSamples, _batch.size() - start);
    run.number = (_samples + start) / _channels / _blockFrames;
    const Encoder encoder(FLAC__stream_encoder_new());
    _configure(encoder.get());
    run.failed = FLAC__stream_encoder_init_stream(encoder.get(), write, nullptr, nullptr, nullptr, &run) !=
                     FLAC__STREAM_ENCODER_INIT_STATUS_OK ||
                 !FLAC__stream_encoder_process_interleaved(encoder.get(), _batch.data() + start,
                                                           uint32_t(count / _channels)) ||
                 !FLAC__stream_encoder_finish(encoder.get());
}

/// The library calls it with a whole frame, or with what comes before the first one.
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

/// Of all samples, in as many bytes as they need, the lowest first.
void FlacRuns::addToChecksum() {
    const size_t bytes = (_bits + 7) / 8;
    _checked.resize(_batch.size() * bytes);
    char *to = _checked.data();
    for (const FLAC__int32 sample : _batch)
        for (size_t byte = 0; byte < bytes; byte++)
            *to++ = char(sample >> (8 * byte));
    _checksum.addData(QByteArrayView(_checked.data(), qsizetype(_checked.size())));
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
