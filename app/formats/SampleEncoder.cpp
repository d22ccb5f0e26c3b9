/*
 * Encodes a block of frames by splitting it into contiguous parts, one per thread, which write to
 * separate ranges of a shared result. Each part is converted to floats if dither needs them,
 * quantised, and then converted to the PCM format of the file, or to 16-bit integers that become
 * A-law or µ-law codes. The parts persist between calls, because they hold buffers and the state
 * of the quantisation.
 */
#include "app/formats/SampleEncoder.h"

#include "app/formats/SampleCodes.h"
#include "app/formats/SampleDecoder.h"
#include "platform/audio/SampleConversion.h"
#include "platform/events/Threads.h"

#include <QThread>
#include <algorithm>

using platform::AudioBlock;
using platform::AudioBuffers;
using platform::StreamDescription;

/// Returns buffers for this many frames. They grow if necessary.
static AudioBuffers buffersOf(AudioBlock &block, const StreamDescription &format, int64_t frames) {
    // A block that is large enough is used again, so it may have more frames than requested.
    // Callers must pass on their own count.
    if (block.frames() < frames)
        block = AudioBlock(format, frames);
    return block.buffers();
}

// A codec takes 16-bit integers, so dither has to aim at 16 bits too, not at the 8 bits of a code.
static StreamDescription linear(const StreamDescription &file) {
    return file.isPcm() ? file : StreamDescription::interleaved(file.rate, int(file.channels), 16);
}

SampleEncoder::SampleEncoder(const StreamDescription &sound, const StreamDescription &file, bool dithers) :
    _sound(sound), _file(file), _linear(linear(file)), _dithers(dithers) {
    const Quantisation::Settings settings = {int(_linear.bitsPerChannel), true, true};
    for (int i = 0; i < QThread::idealThreadCount(); i++)
        _parts.push_back({Quantisation(settings, int(file.channels))});
}

std::span<const std::byte> SampleEncoder::encode(std::byte *frames, int64_t count) {
    constexpr int64_t Least = 1 << 14; // fewer frames aren't worth a thread
    // Nothing has to change, so the result is the caller's own memory, not `_encoded`.
    if (_sound == _file && !_dithers)
        return {frames, size_t(count * _file.bytesPerFrame)};
    // The buffer doesn't shrink, so the size of the result has to come from `count`.
    _encoded.resize(std::max(_encoded.size(), size_t(count * _file.bytesPerFrame)));
    // For example, 40,000 frames make 40,000 / 16,384 = 2 parts, if there are as many cores. Fewer
    // than 16,384 frames still make one part.
    const auto parts = std::clamp<int64_t>(count / Least, 1, int64_t(_parts.size()));
    platform::parallel(int(parts), [&](int part) {
        // Each end is computed like the next start, so rounding leaves no gaps: 50,000 frames in 3
        // parts split at 16,666 and 33,333.
        const int64_t start = count * part / parts, end = count * (part + 1) / parts;
        encode(_parts[size_t(part)], frames + start * _sound.bytesPerFrame, end - start,
               _encoded.data() + start * _file.bytesPerFrame);
    });
    return {_encoded.data(), size_t(count * _file.bytesPerFrame)};
}

void SampleEncoder::encode(Part &part, std::byte *frames, int64_t count, std::byte *to) const {
    const int channels = int(_sound.channels);
    StreamDescription format = _sound;
    AudioBuffers samples(frames, count * format.bytesPerFrame, channels);
    // The quantisation works on floats. Sounds that already consist of floats skip this step, so
    // they are dithered in place, in the caller's frames.
    if (_dithers && !format.isFloat()) {
        format = StreamDescription::interleaved(format.rate, channels, 32);
        const AudioBuffers floats = buffersOf(part.floats, format, count);
        convertSamples(_sound, samples, format, floats, count);
        samples = floats;
    }
    // Each part checks its own samples, and gets no dither if they fit into the target bits as
    // they are.
    if (_dithers && !fitIntoBits(samples.samples<float>(0), count * channels, int(_linear.bitsPerChannel)))
        part.quantisation.apply(samples.samples<float>(0), count);

    if (_file.isPcm()) {
        convertSamples(format, samples, _file, {to, count * _file.bytesPerFrame, channels}, count);
        return;
    }
    // `encodeSamples` reads 16-bit integers, which is what `_linear` describes for a codec.
    const AudioBuffers integers = buffersOf(part.integers, _linear, count);
    convertSamples(format, samples, _linear, integers, count);
    encodeSamples(_file.formatId == SampleDecoder::ALaw ? SampleCode::ALaw : SampleCode::MuLaw,
                  integers.samples<int16_t>(0), to, count * channels);
}
