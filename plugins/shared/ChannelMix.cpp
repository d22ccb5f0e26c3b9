#include "plugins/shared/ChannelMix.h"

#include "plugins/shared/ChannelOrder.h"

#include <numeric>

using platform::Resampler;

namespace {

constexpr double LowestRate = 1000; ///< lower rates can't be sound
constexpr int64_t MostAtOnce = 1 << 16;

/// The gains of a channel on both sides of a stereo mix.
struct Sides {
    float left, right;
};
constexpr float Half = 0.7071F;
constexpr Sides Left{1, 0}, Right{0, 1}, Centre{Half, Half}, LeftBack{Half, 0}, RightBack{0, Half},
    Bass{0, 0};

/// Returns the gains for a file's channels in their order. The meaning of more than eight channels isn't
/// defined.
std::vector<Sides> sidesOf(int channels) {
    static const std::vector<Sides> known[] = {
        {Centre},
        {Left, Right},
        {Left, Centre, Right},
        {Left, Right, LeftBack, RightBack},
        {Left, Centre, Right, LeftBack, RightBack},
        {Left, Centre, Right, LeftBack, RightBack, Bass},
        {Left, Centre, Right, LeftBack, RightBack, Centre, Bass},
        {Left, Centre, Right, LeftBack, RightBack, LeftBack, RightBack, Bass},
    };
    const auto index = size_t(channels - 1);
    return index < std::size(known) ? known[index] : std::vector<Sides>(size_t(channels), Centre);
}

/// Returns the gain of each channel in one channel of the mix, which stays within full scale.
std::vector<float> gainsFor(int channels, int output, int outputs) {
    std::vector<float> gains(static_cast<size_t>(channels));
    if (channels == outputs) {
        gains[size_t(channelsInOgg(channels)[size_t(output)])] = 1;
        return gains;
    }
    if (output > 1) // the mix is only in the front channels
        return gains;
    gains.clear();
    for (const auto &[left, right] : sidesOf(channels))
        gains.push_back(outputs == 1 ? left + right : output == 0 ? left : right);
    const float sum = std::accumulate(gains.begin(), gains.end(), 0.0F);
    for (float &gain : gains)
        gain /= sum;
    return gains;
}

} // namespace

ChannelMix::ChannelMix(double rate, int channels, const QMSoundQuality &mix) :
    _mixed(size_t(mix.channels())) {
    for (int output = 0; output < mix.channels(); output++) {
        _gains.push_back(gainsFor(channels, output, mix.channels()));
        if (rate == mix.rate() || rate < LowestRate)
            continue;
        if (auto resampler = Resampler::create(rate, mix.rate(), Resampler::Quality::High))
            _resamplers.push_back(std::move(*resampler));
    }
}

void ChannelMix::add(const float *const *channels, int64_t frames, std::vector<float> &to) {
    for (size_t output = 0; output < _mixed.size(); output++) {
        std::vector<float> &mixed = _mixed[output];
        mixed.assign(size_t(frames), 0);
        for (size_t channel = 0; channel < _gains[output].size(); channel++) {
            const float gain = _gains[output][channel], *from = channels[channel];
            if (gain != 0)
                for (float &sample : mixed)
                    sample += gain * *from++;
        }
    }
    for (size_t output = 0; output < _resamplers.size(); output++) {
        std::vector<float> resampled(MostAtOnce);
        const int64_t count =
            _resamplers[output].process(_mixed[output].data(), frames, resampled.data(), MostAtOnce);
        resampled.resize(size_t(count));
        _mixed[output] = std::move(resampled);
    }
    interleave(to);
}

void ChannelMix::finish(std::vector<float> &to) {
    for (size_t output = 0; output < _resamplers.size(); output++) {
        std::vector<float> &rest = _mixed[output];
        rest.clear();
        int64_t count = 0;
        do {
            rest.resize(rest.size() + MostAtOnce);
            count = _resamplers[output].finish(rest.data() + rest.size() - MostAtOnce, MostAtOnce);
            rest.resize(rest.size() - size_t(MostAtOnce - count));
        } while (count > 0);
    }
    if (!_resamplers.empty())
        interleave(to);
}

void ChannelMix::interleave(std::vector<float> &to) const {
    const size_t outputs = _mixed.size(), start = to.size();
    to.resize(start + _mixed.front().size() * outputs);
    for (size_t output = 0; output < outputs; output++)
        for (size_t i = 0; i < _mixed[output].size(); i++)
            to[start + i * outputs + output] = _mixed[output][i];
}
