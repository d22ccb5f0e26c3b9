#include "framework/effects/QMAmplifyEffect.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>
#include <numbers>

QMAmplifyEffect::QMAmplifyEffect(const QVariantMap &settings) :
    _factor(settings["level"].toDouble()),
    _seconds(settings["fading"].toBool() ? std::max(settings["duration"].toDouble(), 0.0) : -1),
    _smooth(settings["type"].toInt() != 0) {
    setEffectName(QCoreApplication::translate("QMAmplifyEffect", "Amplify"));
}

void QMAmplifyEffect::start() {
    _fading = _seconds < 0 ? 0 : std::max<int64_t>(std::llround(_seconds * format().rate), 1);
    QMGainEffect::start();
}

/// If the range is too short for both fades, the gain turns back half way.
double QMAmplifyEffect::gainAt(int64_t frame) const {
    const int64_t fromEnd = length() > 0 ? length() - frame : _fading;
    const int64_t way = std::clamp<int64_t>(std::min(frame, fromEnd), 0, _fading);
    double place = double(way) / double(_fading);
    if (_smooth)
        place = (1 - std::cos(place * std::numbers::pi)) / 2;
    return 1 + (_factor - 1) * place;
}

void QMAmplifyEffect::findGains(int64_t position, std::span<float> gains) const {
    const int64_t end = position + int64_t(gains.size());
    if (_fading == 0 || (position >= _fading && (length() == 0 || end <= length() - _fading)))
        std::ranges::fill(gains, float(_factor));
    else
        for (float &gain : gains)
            gain = float(gainAt(position++));
}
