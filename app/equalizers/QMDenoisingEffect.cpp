/*
 * Removes noise by subtracting its power from that of the sound, block by block. QMDenoising
 * prepares a table of noise powers for the sound's rate, raised by the chosen strength. For each
 * block, makeGains compares the smoothed powers of the sound with this table and leaves factors
 * from 0 to 1 in _gains, which applyGains then multiplies into the spectrum. So makeGains has to
 * run first.
 */
#include "app/equalizers/QMDenoisingEffect.h"

#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <cmath>

using platform::UserDefaults;

// A width of 40 averages up to 81 powers, and 5 up to 11. QMNoiseLearner smooths its profile with
// this width, too.
int QMDenoising::smearing() { return UserDefaults::standard().integer("QMDenoisingType") ? 40 : 5; }

QMDenoising::QMDenoising(const QMNoiseProfile &noise, double rate) : _width(smearing()) {
    // A sensitivity of 50 multiplies the noise by 1.5, and 0 leaves it as it was measured.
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

std::shared_ptr<QMEffectSource> QMDenoisingEffect::another() const {
    // Passes the method on, since usual() could return another one by now.
    return std::make_shared<QMDenoisingEffect>(effectName(), settings(), _method);
}

void QMDenoisingEffect::transformSpectra(std::vector<Spectrum> &spectra) {
    // With the older method, gains are made once, at i = 0, from all channels. Otherwise each
    // channel gets its own. Without channels the loop doesn't run, so there is no division by 0.
    const size_t together = _method == Older ? spectra.size() : 1;
    for (size_t i = 0; i < spectra.size(); i++) {
        if (i % together == 0)
            makeGains({&spectra[i], together});
        applyGains(spectra[i]);
    }
}

/// Computes the gains from the mean of these channels. If a block has more bins than the noise has powers,
/// several bins are averaged.
void QMDenoisingEffect::makeGains(std::span<const Spectrum> spectra) {
    const QMPowers &noise = settings().noise();
    // For example, 2048 powers and blocks of 8192 frames give 2 bins for each power. The noise
    // must not have more powers than half the block size, or this would be 0.
    const size_t finer = size_t(blockSize()) / 2 / noise.size();
    const auto scale = float(QMPowerMeter::scale(blockSize(), 0.5) / double(finer * spectra.size()));
    _gains.assign(noise.size(), 0);
    for (const Spectrum &spectrum : spectra) {
        auto bin = spectrum.begin() + 1;
        for (float &power : _gains)
            for (size_t i = 0; i < finer; i++)
                power += scale * std::norm(*bin++);
    }
    smooth(_gains, settings().width());
    std::ranges::transform(_gains, noise, _gains.begin(), [](float power, float less) {
        // A power of 4 with a noise of 1 gives 0.75, and a power below the noise gives 0. Near
        // silence the gain is 1, which avoids dividing by 0.
        return power <= 1e-16F ? 1 : std::max(power - less, 0.0F) / power;
    });
}

/// Applies the gains. The offset at 0 Hz stays. Bins between two gains get interpolated ones.
void QMDenoisingEffect::applyGains(Spectrum &spectrum) const {
    const size_t finer = (spectrum.size() - 1) / _gains.size();
    auto bin = spectrum.begin() + 1;
    float before = 1;
    for (const float gain : _gains) {
        // With 2 bins for each gain, going from 1 to 0.5 multiplies them by 0.75 and 0.5.
        for (size_t i = 1; i < finer; i++)
            *bin++ *= before + (gain - before) * float(i) / float(finer);
        *bin++ *= gain;
        before = gain;
    }
}
