#include "app/effects/QMTimePitchEffect.h"

#include "framework/sources/QMAudioConverter.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>
#include <thread>
#include <utility>

using platform::AudioBlock;
using platform::AudioBuffers;
using platform::Resampler;

static constexpr int64_t Sample = sizeof(float);
static constexpr int64_t Most = 65536; // frames between the stretcher and the resamplers
static constexpr int64_t Fade = 2048;  // the length of the crossfade between two qualities, in frames

static bool isPossibleRatio(double ratio) { return ratio >= 0.2 && ratio <= 5; }

bool QMTimePitch::isPossible(const QVariantMap &parameters) {
    return isPossibleRatio(parameters["pitch"].toDouble()) && isPossibleRatio(parameters["speed"].toDouble());
}

QMTimePitch::QMTimePitch(const QVariantMap &parameters) {
    const auto ratio = [&](const char *key) {
        const double ratio = parameters[key].toDouble();
        return isPossibleRatio(ratio) ? ratio : 1;
    };
    pitch = ratio("pitch");
    speed = ratio("speed");
    if (parameters["quality"].toInt() < 2 || platform::UserDefaults::standard().boolean("QMOldPitchSpeed"))
        quality = TimeStretcher::Quality::Quick;
}

void QMTimePitchTransformer::start() {
    QMFloatTransformer::start();
    _first = input().currentPos();
    _now = wanted();
    prepare();
}

void QMTimePitchTransformer::jumpTo(int64_t position) {
    QMFloatTransformer::jumpTo(position);
    _first = position;
    prepare();
}

void QMTimePitchTransformer::prepare() {
    _pulled = _given = 0;
    _ended = _isLast = false;
    _before = AudioBlock();
    _faded = 0;
    _resamplers.clear();
    _live.reset();
    _pitch = _now.pitch;
    _stretcher = nullptr;
    if (format().isEmpty())
        return; // there is no source
    _stretcher = _realTime || std::abs(_now.stretch() - 1) > 1e-6 ? makeStretcher() : nullptr;
    if (_realTime)
        _live.emplace(int(format().channels), [this](const AudioBuffers &buffers, int64_t frames) {
            return stretched(buffers, frames);
        });
    else if (std::abs(_now.pitch - 1) > 1e-6)
        for (uint32_t channel = 0; channel < format().channels; channel++)
            _resamplers.push_back(*Resampler::create(_now.pitch, 1, QMAudioConverter::masterQuality()));
    _stretched = AudioBlock(format(), _resamplers.empty() ? 0 : Most);
}

std::unique_ptr<TimeStretcher> QMTimePitchTransformer::makeStretcher() {
    return std::make_unique<TimeStretcher>(
        format().rate, int(format().channels), _now.quality, _now.stretch(),
        [this](const AudioBuffers &buffers, int64_t frames) { return pull(buffers, frames); },
        _realTime ? 1 : int(std::thread::hardware_concurrency()));
}

void QMTimePitchTransformer::follow(QMTimePitch wanted) {
    if (bypass())
        wanted.pitch = wanted.speed = 1;
    if (wanted.quality != _now.quality)
        changeQuality(wanted.quality);
    _now = wanted;
    _stretcher->setStretch(_now.stretch());
}

bool QMTimePitchTransformer::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    if (_realTime && _stretcher)
        follow(wanted());
    const int64_t asked = std::exchange(frames, 0);
    while (frames < asked) {
        const AudioBuffers rest = buffers.after(frames * Sample);
        int64_t came = asked - frames;
        came = _live                 ? gliding(rest, came)
               : _resamplers.empty() ? stretched(rest, came)
                                     : resampled(rest, came);
        came = untilEnd(rest, came, asked - frames);
        if (came == 0)
            break;
        frames += came;
        _given += came;
    }
    return frames > 0;
}

/// Starts a new stretcher at the current position, and crossfades to it.
void QMTimePitchTransformer::changeQuality(TimeStretcher::Quality quality) {
    const int64_t place = _stretcher->place();
    _before = AudioBlock(format(), Fade);
    _stretcher->process(_before.buffers(), Fade);
    _faded = 0;
    _now.quality = quality;
    input().jumpTo(_first + place);
    _first += place;
    _stretcher = makeStretcher();
}

int64_t QMTimePitchTransformer::pull(const AudioBuffers &buffers, int64_t frames) {
    const int64_t came = input().retrieveAll(buffers, frames);
    _pulled += came;
    _ended = came == 0;
    return came;
}

int64_t QMTimePitchTransformer::stretched(const AudioBuffers &buffers, int64_t frames) {
    const int64_t came = _stretcher ? _stretcher->process(buffers, frames) : pull(buffers, frames);
    const int64_t fading = std::min(came, _before.frames() - _faded);
    for (int channel = 0; fading > 0 && channel < buffers.count(); channel++) {
        const float *before = _before.buffers().samples<float>(channel) + _faded;
        float *samples = buffers.samples<float>(channel);
        for (int64_t i = 0; i < fading; i++)
            samples[i] += (1 - float(_faded + i) / Fade) * (before[i] - samples[i]);
    }
    _faded += fading;
    return came;
}

/// Approaches the wanted pitch in small steps, because a jump could be heard.
int64_t QMTimePitchTransformer::gliding(const AudioBuffers &buffers, int64_t frames) {
    constexpr int64_t Step = 16;
    _pitch += (_now.pitch - _pitch) / 32;
    return _live->process(buffers, std::min(frames, Step), _pitch);
}

int64_t QMTimePitchTransformer::resampled(const AudioBuffers &buffers, int64_t frames) {
    int64_t given = resample(0, buffers, frames); // delivers the frames that the resamplers still have
    while (given == 0 && !_isLast) {
        const int64_t came = stretched(_stretched.buffers(), _stretched.frames());
        _isLast = came == 0;
        given = resample(came, buffers, frames);
    }
    return given;
}

int64_t QMTimePitchTransformer::resample(int64_t count, const AudioBuffers &to, int64_t room) {
    std::vector<int64_t> given(_resamplers.size());
    platform::parallel(int(given.size()), [&](int channel) {
        Resampler &resampler = _resamplers[size_t(channel)];
        float *samples = to.samples<float>(channel);
        given[size_t(channel)] =
            _isLast ? resampler.finish(samples, room)
                    : resampler.process(_stretched.buffers().samples<float>(channel), count, samples, room);
    });
    return given.front();
}

/// Returns the number of frames to be delivered. It makes the total length exact, whatever has been rounded
/// before.
int64_t QMTimePitchTransformer::untilEnd(const AudioBuffers &buffers, int64_t came, int64_t frames) const {
    if (_realTime || !_ended)
        return came;
    const int64_t left = std::llround(double(_pulled) / _now.speed) - _given;
    if (came == 0 && left > 0) {
        came = std::min(left, frames);
        buffers.silence(0, came * Sample);
    }
    return std::clamp<int64_t>(came, 0, std::max<int64_t>(left, 0));
}

QMTimePitchEffect::QMTimePitchEffect(const QMTimePitch &settings) :
    QMLiveEffect(settings), _speed(settings.speed) {
    setEffectName(QCoreApplication::translate("QMTimePitchEffect", "Change Pitch and Speed"));
}
