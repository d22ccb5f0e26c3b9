#pragma once

#include "framework/effects/SmoothChange.h"
#include "framework/sources/QMLiveEffect.h"

#include <vector>

/// How loud each channel comes into each other one.
class QMChannelGains {
public:
    /// Each channel stays where it is, with a gain of its own.
    explicit QMChannelGains(const std::vector<float> &gains);

    int channels() const { return _channels; }
    float &gain(int from, int to) { return _gains[size_t(to * _channels + from)]; }
    float gain(int from, int to) const { return _gains[size_t(to * _channels + from)]; }

    /// Returns whether each channel stays as it is.
    bool changeNothing() const { return *this == QMChannelGains(std::vector(size_t(_channels), 1.0F)); }

    bool operator==(const QMChannelGains &) const = default;

private:
    int _channels;
    std::vector<float> _gains;
};

/// Makes each channel anew of all that there are. Sounds with another number of channels stay as they are.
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
    platform::AudioBlock _before; ///< the channels as they came
};
