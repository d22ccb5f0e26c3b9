#include "framework/effects/QMAmplifyEffect.h"

#include "framework/model/QMSoundSelection.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>
#include <numbers>

using platform::AudioBuffers;

QMAmplifyEffect::QMAmplifyEffect(const QVariantMap &settings, int64_t length) :
    _factor(settings["level"].toDouble()),
    _seconds(settings["fading"].toBool() ? settings["duration"].toDouble() : 0),
    _smooth(settings["type"].toInt() != 0),
    _total(length) {
    setEffectName(QCoreApplication::translate("QMAmplifyEffect", "Amplify"));
}

void QMAmplifyEffect::setSelection(const QMSoundSelection &selection) {
    _total = selection.length();
    QMFloatTransformer::setSelection(selection);
}

void QMAmplifyEffect::setMargins(int64_t before, int64_t after) {
    _before = before;
    _total -= before + after;
    QMFloatTransformer::setMargins(before, after);
}

void QMAmplifyEffect::start() {
    _position = -_before;
    _fading = int64_t(_seconds * format().rate);
    QMFloatTransformer::start();
}

double QMAmplifyEffect::gainAt(int64_t frame) const {
    double place = 1;
    if (frame < _fading)
        place = double(std::max<int64_t>(frame, 0)) / double(_fading);
    if (_total > 0 && frame > _total - _fading)
        place = std::min(place, double(std::max<int64_t>(_total - frame, 0)) / double(_fading));
    if (_smooth)
        place = (1 - std::cos(place * std::numbers::pi)) / 2;
    return 1 + (_factor - 1) * place;
}

void QMAmplifyEffect::transformData(const AudioBuffers &buffers, int64_t &frames) {
    const bool steady = _position >= _fading && (_total == 0 || _position + frames <= _total - _fading);
    for (int channel = 0; channel < buffers.count(); channel++) {
        float *samples = buffers.samples<float>(channel);
        for (int64_t i = 0; i < frames; i++)
            samples[i] *= float(steady ? _factor : gainAt(_position + i));
    }
    _position += frames;
}
