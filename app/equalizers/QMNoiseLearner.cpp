/*
 * Averages the power spectra of passing sound into a noise profile. start() creates the meter and
 * buffers and must precede transformData, which collects full blocks and adds up their powers.
 * profile() divides the sums, and can be called between buffers because _mutex guards the state.
 */
#include "app/equalizers/QMNoiseLearner.h"

#include "app/equalizers/QMDenoisingEffect.h"

#include <algorithm>

void QMNoiseLearner::setProcessing(bool on) {
    const std::lock_guard lock(_mutex);
    if (on) {
        std::ranges::fill(_powers, 0.0F);
        _stretches = 0;
        _came = 0;
    }
    _processing = on;
}

void QMNoiseLearner::start() {
    QMFloatTransformer::start();
    const std::lock_guard lock(_mutex);
    _meter = std::make_unique<QMPowerMeter>(format().rate);
    _stretch.assign(format().channels, std::vector<float>(size_t(_meter->frames())));
    _powers.resize(size_t(_meter->frames() / 2));
    _came = 0;
}

void QMNoiseLearner::transformData(const platform::AudioBuffers &buffers, int64_t &frames) {
    const std::lock_guard lock(_mutex);
    if (!_processing)
        return;
    for (int64_t done = 0; done < frames;) {
        // With blocks of 4096 frames, 4000 of them present, a buffer of 512 gives 96 frames to
        // this block and 416 to the next.
        const int64_t count = std::min(frames - done, _meter->frames() - _came);
        for (int i = 0; i < buffers.count(); i++)
            std::copy_n(buffers.samples<float>(i) + done, count, _stretch[size_t(i)].begin() + _came);
        done += count;
        _came += count;
        if (_came < _meter->frames())
            break;
        for (const std::vector<float> &channel : _stretch)
            _meter->measure(channel.data(), _powers);
        _stretches += 1;
        _came = 0;
    }
}

/// Returns the learned noise. An incomplete last block counts in proportion to its length.
std::optional<QMNoiseProfile> QMNoiseLearner::profile() const {
    const std::lock_guard lock(_mutex);
    QMPowers powers = _powers;
    double stretches = _stretches;
    if (_came > 0) {
        // Copies each channel, so that the silence added below doesn't overwrite the block still
        // being collected.
        for (std::vector<float> channel : _stretch) {
            std::fill(channel.begin() + _came, channel.end(), 0.0F);
            _meter->measure(channel.data(), powers);
        }
        stretches += _meter->partOf(_came);
    }
    if (stretches == 0)
        return {};
    // Gives the mean for one channel: the sums of 2.5 stereo blocks are divided by 5.
    for (float &power : powers)
        power /= float(stretches * double(_stretch.size()));
    smooth(powers, QMDenoising::smearing());
    return QMNoiseProfile(std::move(powers), format().rate);
}
