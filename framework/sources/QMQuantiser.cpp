/*
 * Sets up a quantiser for a source and runs it on blocks of floats. start() creates a state for
 * each combination of part and buffer, transformData() hands them to parallel tasks, and stop()
 * drops them.
 */
#include "framework/sources/QMQuantiser.h"

#include "platform/events/Threads.h"

#include <algorithm>

using platform::StreamDescription;

// Each sample depends on the error of the previous one, so this can't be vectorized. Instead, large blocks
// are divided into parts, which are processed in parallel.
static constexpr int Parts = 8;
static constexpr int64_t Many = 16384;

std::shared_ptr<QMAudioSource> QMQuantiser::quantised(const std::shared_ptr<QMAudioSource> &source, int bits,
                                                      bool dither) {
    const auto quantiser = std::make_shared<QMQuantiser>(source);
    const StreamDescription format = source->format();
    if (!format.isCanonical())
        quantiser->setFormat(StreamDescription::interleaved(format.rate, int(format.channels), 32));
    quantiser->setDepth(bits);
    quantiser->setDither(dither);
    quantiser->setNilpotent(true);
    return quantiser;
}

bool QMQuantiser::setFormat(const StreamDescription &format) {
    return format.isFloat() && format.bitsPerChannel == 32 && QMAudioTransformer::setFormat(format);
}

void QMQuantiser::start() {
    // One interleaved stereo buffer gives 8 states of two channels; two separate buffers give 16
    // states of one.
    const int buffers = format().bufferCount(), channels = int(format().channels) / buffers;
    _parts.clear();
    for (int i = 0; i < Parts * buffers; i++)
        _parts.emplace_back(_settings, channels);
    QMAudioTransformer::start();
}

void QMQuantiser::stop() {
    _parts.clear();
    QMAudioTransformer::stop();
}

void QMQuantiser::transformData(const platform::AudioBuffers &buffers, int64_t &frames) {
    // Without start() there are no states to index, so the samples stay as they are.
    if (_parts.empty())
        return;
    const int parts = frames >= Many ? Parts : 1;
    // Rounded up so that no frame is left over: 16385 frames make seven parts of 2049 and a last
    // one of 2042.
    const int64_t length = (frames + parts - 1) / parts;
    platform::parallel(parts, [&](int part) {
        const int64_t first = part * length;
        // Tasks share neither states nor samples, so they need no lock.
        for (int i = 0; i < buffers.count(); i++)
            _parts[size_t(part * buffers.count() + i)].apply(
                buffers.samples<float>(i) + first * buffers[i].channels, std::min(length, frames - first));
    });
}
