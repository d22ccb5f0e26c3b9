#include "app/equalizers/QMDenoisingEffect.h"

#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <cmath>

using platform::UserDefaults;

int QMDenoising::smearing() { return UserDefaults::standard().integer("QMDenoisingType") ? 40 : 5; }

QMDenoising::QMDenoising(const QMNoiseProfile &noise, double rate) : _width(smearing()) {
    const double strength = UserDefaults::standard().number("QMDenoisingSensitivity") / 100 + 1;
    QMPowers powers = noise.powersAt(rate);
    for (float &power : powers)
        power *= float(strength);
    _noise = std::make_shared<const QMPowers>(std::move(powers));
}

QMDenoisingEffect::Method QMDenoisingEffect::usual() {
    return UserDefaults::standard().integer("QMDenoisingAlgorithm") == 1 ? Older : Newer;
}

QMDenoisingEffect::QMDenoisingEffect(const QString &name, const QMDenoising &denoising, Method method) :
    QMLiveEffect(denoising, method == Older ? 4096 : 8192), _method(method) {
    setEffectName(name);
}

std::shared_ptr<QMAudioSource> QMDenoisingEffect::another() const {
    return std::make_shared<QMDenoisingEffect>(effectName(), settings(), _method);
}

void QMDenoisingEffect::start() {
    QMLiveEffect::start();
    _meter = std::make_unique<QMPowerMeter>(format().rate);
    _gains.assign(_method == Older ? 1 : format().channels, QMPowers(size_t(_meter->frames() / 2)));
}

/// The mean of all stretches in the block, which overlap by half.
void QMDenoisingEffect::measure(const float *samples, float factor, QMPowers &powers) {
    const int step = _meter->frames() / 2, stretches = blockSize() / step - 1;
    for (int i = 0; i < stretches; i++)
        _meter->measure(samples + i * step, factor / float(stretches), powers);
}

/// Of powers.
void QMDenoisingEffect::makeGains(QMPowers &powers) const {
    smearOut(powers, settings().width());
    std::ranges::transform(powers, settings().noise(), powers.begin(), [](float power, float noise) {
        return power <= 1e-16F ? 1 : std::max(power - noise, 0.0F) / power;
    });
}

void QMDenoisingEffect::transformData(const platform::AudioBuffers &buffers, int64_t &frames) {
    for (QMPowers &gains : _gains)
        std::ranges::fill(gains, 0.0F);
    for (int i = 0; i < buffers.count(); i++)
        measure(buffers.samples<float>(i), _method == Older ? 1 / float(buffers.count()) : 1,
                _gains[_method == Older ? 0 : size_t(i)]);
    for (QMPowers &gains : _gains)
        makeGains(gains);
    QMLiveEffect::transformData(buffers, frames);
}

/// A steady level stays. Bins between those of the meter get a gain between theirs.
void QMDenoisingEffect::transformSpectra(std::vector<Spectrum> &spectra) {
    for (size_t channel = 0; channel < spectra.size(); channel++) {
        const QMPowers &gains = _gains[_method == Older ? 0 : channel];
        Spectrum &spectrum = spectra[channel];
        const size_t finer = (spectrum.size() - 1) / gains.size();
        for (size_t i = 1; i < spectrum.size(); i++) {
            const size_t below = i / finer, above = (i + finer - 1) / finer;
            spectrum[i] *= ((below > 0 ? gains[below - 1] : 1) + gains[above - 1]) / 2;
        }
    }
}
