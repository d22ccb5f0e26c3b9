#include "framework/effects/QMFadingsEffect.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/playback/QMMixerSource.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using platform::Result;

QMFadingsEffect::QMFadingsEffect() :
    _type(Type(std::clamp<qint64>(platform::UserDefaults::standard().integer("QMFadingType"), 0, 3))),
    _fadeTime(platform::UserDefaults::standard().number("QMFadingTime")) {}

void QMFadingsEffect::start() {
    const auto longer = double(std::max<int64_t>({_in, _out, 1}));
    // If no time is set, the fade begins at -60 dB.
    _steepness = _fadeTime > 0 ? longer / (_fadeTime * format().rate) : std::log(1000.0);
    QMGainEffect::start();
}

double QMFadingsEffect::curve(double place) const {
    switch (_type) {
    case Exponential:
        return std::exp((place - 1) * _steepness);
    case Sine:
        return std::sin(place * std::numbers::pi / 2);
    case Smooth:
        return (1 - std::cos(place * std::numbers::pi)) / 2;
    default:
        return place;
    }
}

double QMFadingsEffect::levelAt(int64_t frame) const {
    double gain = 1;
    if (frame < _in)
        gain = curve(double(frame) / double(_in));
    if (length() > 0 && frame > length() - _out)
        gain *= curve(double(std::max<int64_t>(length() - frame, 0)) / double(_out));
    return gain * _inLevel + (1 - gain) * _outLevel;
}

void QMFadingsEffect::findGains(int64_t position, std::span<float> gains) const {
    for (float &gain : gains)
        gain = float(levelAt(position++));
}

Result<std::shared_ptr<QMSound>> QMFadingsEffect::mixFade(const std::shared_ptr<const QMSound> &first,
                                                          int64_t firstStart,
                                                          const std::shared_ptr<const QMSound> &second,
                                                          int64_t secondStart, int64_t length, Type type,
                                                          QMProcessing *task) {
    const QMSoundQuality quality = first->quality();
    const auto faded = [&](const std::shared_ptr<const QMSound> &sound, int64_t start, bool in) {
        auto fading = std::make_shared<QMFadingsEffect>(type);
        fading->setSource(QMSoundReader::readSound(sound, {start, start + length}));
        fading->setTotalLength(length);
        in ? fading->setInLength(length) : fading->setOutLength(length);
        return QMMixerSource::Input{fading, QMSpeakers::forType(0, quality.channels(), quality.channels())};
    };
    const auto mixer = std::make_shared<QMMixerSource>(
        quality.nativeFormat(),
        std::vector{faded(first, firstStart, false), faded(second, secondStart, true)});
    return QMSound::soundFromSource(mixer, quality, task);
}
