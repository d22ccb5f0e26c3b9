/*
 * Converts the sound of a source to another sample format, channel count and rate while it is
 * pulled. retrieveData() splits a request into pieces, and convertSome() sends each one along the
 * shortest path: directly, through floats and mix(), or also through one resampler per channel.
 * start() must come first, because prepare() reads the source's format and sets up the gains and
 * resamplers; until then, and after stop() or a failure, pulls return no frames. One mutex guards
 * this state, and Access gives other threads precedence over the next pull.
 */
#include "framework/sources/QMAudioConverter.h"

#include "platform/audio/SampleConversion.h"
#include "platform/base/Errors.h"
#include "platform/base/Log.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <algorithm>
#include <atomic>
#include <cmath>

using platform::AudioBlock;
using platform::AudioBuffers;
using platform::Resampler;
using platform::StreamDescription;

/// The number of frames to process at a time, so that the output of one step is still in the cache for the
/// next.
static constexpr int64_t Most = 32768;
/// A larger number for converting rates, which takes much longer than reading memory, and where threads have
/// to wait for each other each time.
static constexpr int64_t MostResampled = 1 << 18;
/// Resamplers work in pieces of about this length, so pulling fewer frames has no advantage.
static constexpr int64_t Least = 512;
/// The number of frames from which a thread for each channel is worthwhile.
static constexpr int64_t Many = 8192;

static StreamDescription floats(const StreamDescription &format) {
    // Format between the steps, with a separate buffer for each channel, as mix() and resample()
    // expect.
    return StreamDescription::native(format.rate, int(format.channels));
}

/// Returns buffers for that many frames. The block grows if necessary, and is used again.
static AudioBuffers buffersOf(AudioBlock &block, const StreamDescription &format, int64_t frames) {
    if (block.frames() < frames)
        block = AudioBlock(format, frames);
    return block.buffers();
}

static void addSamples(const float *from, float gain, float *to, int64_t count) {
    for (int64_t i = 0; i < count; i++)
        to[i] += gain * from[i];
}

/// Locks the converter for a change. Pulls let it go first, because the main thread may be waiting.
class QMAudioConverter::Access {
public:
    explicit Access(const QMAudioConverter &converter) : _lock(converter._mutex, std::defer_lock) {
        ++converter._waiting;
        _lock.lock();
        // Lowered once the lock is held, then pulls waiting in retrieveData() are woken to check
        // the number again.
        --converter._waiting;
        converter._waiting.notify_all();
        ++platform::heldLocks();
    }
    // Runs before _lock is destroyed, so the count drops while the mutex is still held.
    ~Access() { --platform::heldLocks(); }
    Access(const Access &) = delete;
    Access &operator=(const Access &) = delete;

private:
    std::unique_lock<std::mutex> _lock;
};

QMAudioConverter::QMAudioConverter(const std::shared_ptr<QMAudioSource> &source,
                                   const StreamDescription &format) :
    QMBasicAudioTransformer(source) {
    _format = format;
}

std::shared_ptr<QMAudioSource> QMAudioConverter::convertedTo(const StreamDescription &format,
                                                             const std::shared_ptr<QMAudioSource> &source) {
    // A source that can deliver the format itself needs no converter.
    if (source->format() == format || source->setFormat(format))
        return source;
    const auto converter = std::make_shared<QMAudioConverter>(source, format);
    converter->setMaster(true);
    return converter;
}

int QMAudioConverter::conversionQuality() {
    return int(platform::UserDefaults::standard().integer("QMHighQuality"));
}

StreamDescription QMAudioConverter::format() const {
    const Access access(*this);
    return _format;
}

void QMAudioConverter::start() {
    // Pulls return nothing while the source starts. The lock isn't held during that call, so it
    // doesn't block other users of this object.
    holdPulls();
    source()->start();
    const Access access(*this);
    prepare();
}

void QMAudioConverter::stop() {
    holdPulls();
    source()->stop();
}

/// Waits for the current pull. Later ones return no frames.
void QMAudioConverter::holdPulls() {
    const Access access(*this);
    _running = false;
}

void QMAudioConverter::jumpTo(int64_t position) {
    const Access access(*this);
    // The resamplers still hold sound from before the jump, which would be heard after it. New
    // ones also clear _ended, so that pulling goes on after a jump back from the end.
    if (_running)
        prepareResamplers();
    source()->jumpTo(position);
}

void QMAudioConverter::changeOutputRate(double rate) {
    const Access access(*this);
    // The channels stay the same, so the gains remain valid and only the resamplers are replaced.
    _format = _format.withRate(rate);
    if (_running)
        prepareResamplers();
}

std::optional<platform::Error> QMAudioConverter::error() const {
    const Access access(*this);
    return _error ? _error : source()->error();
}

int64_t QMAudioConverter::approximateFrames() const {
    const double rate = source()->format().rate;
    // 44100 frames at 44100 hertz become 48000 at 48000 hertz. No lock is held here, because
    // format() takes it.
    return rate > 0 ? std::llround(double(source()->approximateFrames()) * format().rate / rate) : 0;
}

void QMAudioConverter::prepare() {
    _from = source()->format();
    // buffersOf() compares only the length, so blocks made for an earlier format must go.
    for (AudioBlock *block : {&_pulled, &_samples, &_mixed, &_resampled})
        *block = AudioBlock();
    // Set before the following steps, because fail() clears it again.
    _running = true;
    _error = std::nullopt;
    if (canConvertSamples(_from) && canConvertSamples(_format)) {
        prepareMix();
        prepareResamplers();
    } else {
        fail();
    }
}

void QMAudioConverter::fail() {
    qCInfo(platform::logger) << "No conversion from" << _from.rate << "hertz," << _from.channels
                             << "channels of" << _from.bitsPerChannel << "bits to" << _format.rate << "hertz,"
                             << _format.channels << "channels of" << _format.bitsPerChannel << "bits";
    _running = false;
    _error = platform::errorWithText(
        QCoreApplication::translate("QMAudioConverter", "The sound can't be converted to another format."));
}

void QMAudioConverter::prepareMix() {
    const size_t in = _from.channels, out = _format.channels;
    // A _mixType of 0 or 1 picks one channel of a stereo source. For stereo output it stays on its
    // side, and the other side is silent: 1 gives the gains 0, 0, 0, 1.
    const bool one = _mixType >= 0 && in == 2 && out <= 2;
    _gains.clear();
    // Empty gains mean that no mixing is needed.
    if (in == out && !one)
        return;
    _gains.resize(in * out);
    // Ordered by output channel, then by input channel; mix() reads them in the same order.
    const auto gain = [&](size_t from, size_t to) -> float & { return _gains[to * in + from]; };
    if (one) {
        gain(size_t(_mixType), out == 1 ? 0 : size_t(_mixType)) = 1;
    } else if (in == 2 && out == 1) {
        // Halves, so that two channels at full level don't exceed it together.
        gain(0, 0) = gain(1, 0) = 0.5F;
    } else if (in == 1 && out == 2) {
        gain(0, 0) = gain(0, 1) = 1;
    } else {
        // Surplus input channels are dropped, and surplus output channels stay silent: from 6 to
        // 2, the first two remain.
        for (size_t channel = 0; channel < std::min(in, out); channel++)
            gain(channel, channel) = 1;
    }
}

static Resampler::Quality qualityOfLevel(int level) {
    switch (level) {
    case 1:
        return Resampler::Quality::Low;
    case 3:
        return Resampler::Quality::High;
    case 4:
        return Resampler::Quality::VeryHigh;
    case 5:
        return Resampler::Quality::Highest;
    // Level 2, and any number outside 1 to 5.
    default:
        return Resampler::Quality::Medium;
    }
}

Resampler::Quality QMAudioConverter::masterQuality() { return qualityOfLevel(conversionQuality()); }

void QMAudioConverter::prepareResamplers() {
    _ended = false;
    _resamplers.clear();
    if (std::abs(_from.rate - _format.rate) <= 0.001) // the same tolerance as for sounds
        return;
    const Resampler::Quality quality = _master ? masterQuality() : Resampler::Quality::Medium;
    // Counts the output channels, because mixing comes before resampling.
    for (uint32_t channel = 0; channel < _format.channels; channel++) {
        std::optional<Resampler> resampler = Resampler::create(_from.rate, _format.rate, quality);
        if (!resampler)
            return fail();
        _resamplers.push_back(std::move(*resampler));
    }
}

bool QMAudioConverter::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    // A mutex doesn't promise turns, so a thread that pulls in a loop could keep the others out.
    // It waits here until nobody else is queuing.
    while (const int others = _waiting)
        _waiting.wait(others);
    const Access access(*this);
    const int64_t asked = frames;
    frames = 0;
    while (_running && frames < asked) {
        const AudioBuffers rest = buffers.after(frames * _format.bytesPerFrame);
        // Without resamplers, a request for 100000 frames is done as three pieces of 32768 and one
        // of 1696.
        const int64_t count =
            convertSome(rest, std::min(asked - frames, _resamplers.empty() ? Most : MostResampled));
        // The source has ended or has nothing at the moment; the frames so far are returned.
        if (count == 0)
            break;
        frames += count;
    }
    return frames > 0;
}

int64_t QMAudioConverter::convertSome(const AudioBuffers &to, int64_t most) {
    int64_t count = most;
    // Neither the rate nor the channels change, so the samples are converted in one step, without
    // floats in between.
    if (_resamplers.empty() && _gains.empty()) {
        const AudioBuffers pulled = pull(count);
        convertSamples(_from, pulled, _format, to, count);
    } else {
        const AudioBuffers samples = _resamplers.empty() ? pullSamples(count) : pullResampled(count);
        convertSamples(floats(_format), samples, _format, to, count);
    }
    return count;
}

/// Returns frames in the source's format.
AudioBuffers QMAudioConverter::pull(int64_t &frames) {
    const AudioBuffers pulled = buffersOf(_pulled, _from, frames);
    const int64_t count = source()->retrieveAll(pulled, frames);
    // Too few frames alone don't mean the end: a source that expects more may deliver it later.
    _ended = count < frames && !source()->moreToCome();
    frames = count;
    return pulled;
}

/// Returns frames as floats, with the channels of the output.
AudioBuffers QMAudioConverter::pullSamples(int64_t &frames) {
    const AudioBuffers samples = buffersOf(_samples, floats(_from), frames);
    const AudioBuffers pulled = pull(frames);
    convertSamples(_from, pulled, floats(_from), samples, frames);
    return _gains.empty() ? samples : mix(samples, frames);
}

AudioBuffers QMAudioConverter::mix(const AudioBuffers &samples, int64_t frames) {
    const AudioBuffers mixed = buffersOf(_mixed, floats(_format), frames);
    // Necessary because addSamples() adds to the buffer, which still holds the previous piece.
    mixed.silence(0, frames * int64_t(sizeof(float)));
    const float *gain = _gains.data();
    for (int to = 0; to < mixed.count(); to++) {
        // The gain advances with each pair of channels, also when it is 0 and the pair is skipped.
        for (int from = 0; from < samples.count(); from++, gain++) {
            if (*gain != 0)
                addSamples(samples.samples<const float>(from), *gain, mixed.samples<float>(to), frames);
        }
    }
    return mixed;
}

AudioBuffers QMAudioConverter::pullResampled(int64_t &frames) {
    const AudioBuffers resampled = buffersOf(_resampled, floats(_format), frames);
    // The input for that many output frames, rounded up: 480 frames from 44100 to 48000 hertz need
    // 441 + 1 = 442, which the clamp below raises to 512.
    const auto needed = int64_t(double(frames) * _from.rate / _format.rate) + 1;
    const int64_t room = frames;
    frames = resample(resampled, 0, resampled, room); // delivers the frames that the resamplers still hold
    // A resampler may take in several pieces before it gives its first frame, so a result of 0
    // isn't the end yet.
    while (frames == 0 && !_ended) {
        int64_t count = std::clamp(needed, Least, MostResampled);
        const AudioBuffers samples = pullSamples(count);
        // Nothing at the moment, so a later call goes on. At the end, resample() must still run
        // without input, to get the rest out of the resamplers.
        if (count == 0 && !_ended)
            break;
        frames = resample(samples, count, resampled, room);
    }
    return resampled;
}

int64_t QMAudioConverter::resample(const AudioBuffers &from, int64_t count, const AudioBuffers &to,
                                   int64_t room) {
    // Atomic because the channels may write it from several threads. Each has its own resampler
    // and buffers, so nothing else needs protection.
    std::atomic<int64_t> given = 0; // the same for each channel
    const auto resampleChannel = [&](int channel) {
        Resampler &resampler = _resamplers[size_t(channel)];
        auto *samples = to.samples<float>(channel);
        int64_t ready = resampler.process(from.samples<float>(channel), count, samples, room);
        // After the last input, the remaining frames are appended behind those just written, as
        // far as there is room.
        if (_ended)
            ready += resampler.finish(samples + ready, room - ready);
        given = ready;
    };
    const int channels = int(_resamplers.size());
    if (count >= Many && channels > 1) {
        platform::parallel(channels, resampleChannel);
    } else {
        for (int channel = 0; channel < channels; channel++)
            resampleChannel(channel);
    }
    return given;
}
