#include "framework/playback/QMSoundPlayer.h"

#include "framework/sources/QMAudioConverter.h"

QMSoundPlayer::QMSoundPlayer(const std::shared_ptr<QMAudioSource> &source) : _source(source) {}

bool QMSoundPlayer::start() {
    if (QMOutputPlayer::start())
        _self = shared_from_this();
    return isPlaying();
}

void QMSoundPlayer::hasStopped() {
    _played = framesHeard();
    platform::inMainAfter(0, [self = std::move(_self)] {});
}

void QMSoundPlayer::setBypass(bool bypass) {
    if (canBypass())
        bypassing()->setBypass(bypass);
}

std::shared_ptr<QMReel> QMSoundPlayer::makeReel(int number) {
    const auto stereo =
        std::make_shared<QMAudioConverter>(_source, platform::StreamDescription::interleaved(rate(), 2, 32));
    const QMPlayRange endless = {.end = INT64_MAX};
    return std::make_shared<QMReel>(number, stereo, int64_t(rate() * QMReel::LeastAhead), endless,
                                    QMReel::Voices(1));
}

double QMSoundPlayer::timePlayed() const { return double(isPlaying() ? framesHeard() : _played) / rate(); }

double QMSoundPlayer::timeLeft() const {
    return std::max(double(_source->approximateFrames()) / rate() - timePlayed(), 0.0);
}
