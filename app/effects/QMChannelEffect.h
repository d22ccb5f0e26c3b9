#pragma once

#include "framework/effects/SmoothChange.h"
#include "framework/sources/QMLiveEffect.h"

#include <vector>

/// The gains with which each channel is mixed into every channel.
class QMChannelGains {
public:
    /// Creates a separate gain for each channel, without mixing them.
    explicit QMChannelGains(const std::vector<float> &gains);

    int channels() const { return _channels; }
    float &gain(int from, int to) { return _gains[size_t(to * _channels + from)]; }
    float gain(int from, int to) const { return _gains[size_t(to * _channels + from)]; }

    /// Returns whether all channels stay the same.
    bool changeNothing() const { return *this == QMChannelGains(std::vector(size_t(_channels), 1.0F)); }

    bool operator==(const QMChannelGains &) const = default;

private:
    int _channels;
    std::vector<float> _gains;
};

/// Replaces each channel by a mix of all channels. Sounds with another number of channels aren't changed.
class QMChannelEffect : public QMLiveEffect<QMChannelGains> {
public:
    QMChannelEffect(const QString &name, const QMChannelGains &gains);

    std::shared_ptr<QMEffectSource> another() const override {
        return std::make_shared<QMChannelEffect>(effectName(), settings());
    }
    void start() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    SmoothChange<QMChannelGains> _gains;
    platform::AudioBlock _before; ///< the original channels
};
