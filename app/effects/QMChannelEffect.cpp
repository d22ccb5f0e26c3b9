/*
 * Mixes channels in place through a matrix of gains, block by block. Each block is copied first,
 * then every channel is computed from the copy. While settings change, the results of the old and
 * the new gains are blended, so that the sound doesn't jump.
 */
#include "app/effects/QMChannelEffect.h"

#include <algorithm>

using platform::AudioBuffers;

static constexpr int64_t Most = 1024; // the frames processed at once, which fit into the processor's cache

QMChannelGains::QMChannelGains(const std::vector<float> &gains) :
    _channels(int(gains.size())), _gains(gains.size() * gains.size()) {
    // Only the diagonal is filled and the rest stays 0. Gains of 1 and 0.5 become the matrix 1, 0,
    // 0, 0.5.
    for (int channel = 0; channel < _channels; channel++)
        gain(channel, channel) = gains[size_t(channel)];
}

QMChannelEffect::QMChannelEffect(const QString &name, const QMChannelGains &gains) :
    QMLiveEffect(gains),
    _gains(gains),
    _before(platform::StreamDescription::native(44100, gains.channels()), Most) {
    setEffectName(name);
}

/// Adds up all channels with their gains. Channels with a gain of 0 are skipped, since their samples mustn't
/// have any influence.
static void mix(const AudioBuffers &channels, const QMChannelGains &gains, int to, float *sum,
                int64_t frames) {
    // The first channel that counts overwrites the sum, which still holds old or uninitialized
    // samples.
    bool any = false;
    for (int from = 0; from < gains.channels(); from++) {
        const float gain = gains.gain(from, to);
        if (gain == 0)
            continue;
        const float *samples = channels.samples<float>(from);
        for (int64_t i = 0; i < frames; i++)
            sum[i] = any ? sum[i] + gain * samples[i] : gain * samples[i];
        any = true;
    }
    if (!any)
        std::fill_n(sum, frames, 0.0F);
}

void QMChannelEffect::start() {
    QMLiveEffect::start();
    // Starts with the current gains, without a transition from those of an earlier run.
    _gains = SmoothChange(settings());
}

void QMChannelEffect::transformData(const AudioBuffers &buffers, int64_t &frames) {
    if (buffers.count() != settings().channels())
        return;
    _gains.follow(settings());
    for (int64_t done = 0; done < frames; done += Most) {
        const int64_t count = std::min(frames - done, Most);
        const AudioBuffers now = buffers.after(done * int64_t(sizeof(float)));
        // The channels are overwritten one after another, but each mix needs all the originals.
        _before.buffers().copyFrom(now, count * int64_t(sizeof(float)));
        for (int channel = 0; channel < buffers.count(); channel++) {
            float *samples = now.samples<float>(channel);
            mix(_before.buffers(), _gains.now(), channel, samples, count);
            if (_gains.share(0) == 1)
                continue;
            std::array<float, Most> old;
            mix(_before.buffers(), _gains.before(), channel, old.data(), count);
            // With an old sample of 0.8, a new one of 0.4 and a share of 0.25, the result is 0.7.
            for (int64_t i = 0; i < count; i++)
                samples[i] = old[size_t(i)] + _gains.share(i) * (samples[i] - old[size_t(i)]);
        }
        // Advances only after all channels are done, so that they go through the same transition.
        _gains.advance(count);
    }
}
