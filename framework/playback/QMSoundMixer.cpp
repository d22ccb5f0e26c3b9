#include "framework/playback/QMSoundMixer.h"

#include <cmath>

using platform::AudioBuffers;
using platform::AudioTime;
using platform::AudioTurn;
using platform::StreamDescription;

static constexpr double JumpFade = 0.005, SwitchFade = 0.01; // seconds

static std::chrono::nanoseconds duration(double seconds) {
    return std::chrono::nanoseconds(std::llround(seconds * 1e9));
}

QMSoundMixer::QMSoundMixer(double rate) :
    _rate(rate),
    _map(std::make_unique<const QMChannelMap>()),
    _reels(std::make_unique<const std::shared_ptr<QMReel>>()),
    _varispeed(QMReel::Speakers,
               [this](const AudioBuffers &to, int64_t frames) { return playReel(to, frames); }),
    _speakers(StreamDescription::native(rate, QMReel::Speakers), AudioTurn::MostFrames),
    _jumpFade(std::max<int64_t>(1, std::llround(rate * JumpFade))),
    _tail(StreamDescription::native(rate, QMReel::Speakers), _jumpFade) {}

QMSoundMixer::~QMSoundMixer() {
    if (_playedSound)
        _playedSound->close();
}

void QMSoundMixer::play(const std::shared_ptr<QMReel> &reel) {
    reel->start(_taken);
    _reels.publish(std::make_unique<const std::shared_ptr<QMReel>>(reel));
    _newest = reel->number();
}

void QMSoundMixer::setOn(bool on) {
    _hasFadedOut = false;
    _on = on;
}

QMSoundMixer::Heard QMSoundMixer::heard(AudioTime now) const {
    const Turn &turn = _last.get();
    Heard heard = turn.end;
    if (now < turn.time) {
        const double ahead = std::chrono::duration<double>(turn.time - now).count() * turn.rate;
        heard.frames -= ahead;
        heard.total -= ahead;
    }
    heard.ended = heard.frames >= turn.length;
    heard.frames = std::min(heard.frames, turn.length);
    return heard;
}

void QMSoundMixer::take(const AudioTurn &turn) {
    const QMChannelMap map =
        _map.read([&](const QMChannelMap &map) { return map.fittedTo(turn.output.count()); });
    _layout = map.layout();

    const bool on = _on;
    const int64_t wanted =
        on ? turn.frames : std::min(turn.frames, int64_t(std::ceil(_gain * turn.rate * SwitchFade)));
    const double speed = _rate * _speed / turn.rate;
    const int64_t frames = _varispeed.process(_speakers.buffers().part(0, _layout), wanted, speed);
    fade(frames, on, turn.rate);
    measure(frames, turn.rate);
    put(turn.output, frames, map);
    if (_playedSound)
        _playedSound->push(_speakers.buffers().part(0, 2), frames, turn.rate);
    if (frames < wanted || wanted < turn.frames)
        _gain = 0;

    Turn last;
    last.time = turn.heard + duration(double(frames) / turn.rate);
    last.rate = _rate * _speed;
    if (_reel) {
        last.end = {.reel = _reel->number(),
                    .frames = double(_reel->played()) - _varispeed.held(),
                    .total = double(_taken) - _varispeed.held(),
                    .left = _left,
                    .right = _right};
        if (_reel->length() >= 0)
            last.length = double(_reel->length());
    }
    _last.set(last);
    if (!on && _gain == 0)
        _hasFadedOut = true;
}

/// Plays the next frames of the reel, or of the one that replaces it.
int64_t QMSoundMixer::playReel(const AudioBuffers &speakers, int64_t frames) {
    if (_reels.hasNext() && _tailAt == _tailEnd)
        changeReel();
    if (!_reel)
        return 0;
    if (_tailAt < _tailEnd && !_reel->goesOnAfter()) {
        frames = std::min(frames, _tailEnd - _tailAt);
        speakers.silence(0, frames * int64_t(sizeof(float)));
    } else {
        frames = _reel->play(speakers, frames, _layout);
        fadeIn(speakers, frames);
    }
    addTail(speakers, frames);
    _taken += frames;
    return frames;
}

void QMSoundMixer::changeReel() {
    _tailAt = _tailEnd = 0;
    while (_reel && _tailEnd < _presence) {
        const AudioBuffers rest = _tail.buffers().after(_tailEnd * int64_t(sizeof(float)));
        const int64_t played = _reel->play(rest, _presence - _tailEnd, _layout);
        if (played == 0)
            break;
        _tailEnd += played;
    }
    const float gain = float(_presence) / float(_jumpFade);
    for (int speaker = 0; speaker < QMReel::Speakers; speaker++)
        for (int64_t i = 0; i < _tailEnd; i++)
            _tail.buffers().samples<float>(speaker)[i] *= gain * float(_tailEnd - i - 1) / float(_tailEnd);

    _reel = _reels.read([](const std::shared_ptr<QMReel> &reel) { return reel.get(); });
    _presence = 0;
    if (_reel->goesOnAfter())
        _reel->skip(_taken - *_reel->goesOnAfter() - _reel->played());
}

void QMSoundMixer::fadeIn(const AudioBuffers &speakers, int64_t frames) {
    for (int64_t i = 0; i < frames && _presence < _jumpFade; i++) {
        const float gain = float(++_presence) / float(_jumpFade);
        for (int speaker = 0; speaker < _layout; speaker++)
            speakers.samples<float>(speaker)[i] *= gain;
    }
}

void QMSoundMixer::addTail(const AudioBuffers &speakers, int64_t frames) {
    for (int64_t i = 0; i < frames && _tailAt < _tailEnd; i++, _tailAt++)
        for (int speaker = 0; speaker < _layout; speaker++)
            speakers.samples<float>(speaker)[i] += _tail.buffers().samples<float>(speaker)[_tailAt];
}

/// Applies the user's volume, and the fade when the mixer is switched on or off.
void QMSoundMixer::fade(int64_t frames, bool on, double rate) {
    const double step = (on ? 1 : -1) / (rate * SwitchFade);
    const float volume = _volume, change = frames > 0 ? (volume - _lastVolume) / float(frames) : 0;
    if (on && _gain == 1 && volume == 1 && change == 0)
        return;
    for (int64_t i = 0; i < frames; i++) {
        _gain = std::clamp(_gain + step, 0.0, 1.0);
        const float gain = float(_gain) * (_lastVolume + change * float(i + 1));
        for (int speaker = 0; speaker < _layout; speaker++)
            _speakers.buffers().samples<float>(speaker)[i] *= gain;
    }
    _lastVolume = volume;
}

void QMSoundMixer::put(const AudioBuffers &output, int64_t frames, const QMChannelMap &map) {
    const bool single = output.count() == 1; // a single channel plays both sides
    for (int speaker = 0; speaker < _layout; speaker++) {
        const float *from = _speakers.buffers().samples<float>(speaker);
        float *to = output.samples<float>(single ? 0 : map.channels[size_t(speaker)]);
        for (int64_t i = 0; i < frames; i++)
            to[i] += single ? from[i] / 2 : from[i];
    }
}

/// Averages the levels over a tenth of a second.
void QMSoundMixer::measure(int64_t frames, double rate) {
    const auto weight = float(std::min(1.0, double(frames) / (rate * 0.1)));
    const auto follow = [&](float &level, int speaker) {
        const float *samples = _speakers.buffers().samples<float>(speaker);
        float sum = 0;
        for (int64_t i = 0; i < frames; i++)
            sum += samples[i] * samples[i];
        if (frames > 0)
            level += weight * (sum / float(frames) - level);
    };
    follow(_left, 0);
    follow(_right, 1);
}
