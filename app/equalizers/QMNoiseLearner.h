#pragma once

#include "app/equalizers/QMNoiseProfile.h"
#include "framework/sources/QMFloatTransformer.h"

#include <mutex>
#include <optional>

/// Learns a noise from what is pulled through it, and changes nothing.
class QMNoiseLearner : public QMFloatTransformer {
public:
    /// Any thread switches it, also while another one pulls. It forgets what it heard when it is turned on,
    /// as it is at first.
    void setProcessing(bool on);
    /// Nothing where it has heard nothing.
    std::optional<QMNoiseProfile> profile() const;

    void start() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    mutable std::mutex _mutex; // guards all below
    bool _processing = true;
    std::unique_ptr<QMPowerMeter> _meter;
    std::vector<std::vector<float>> _stretch; ///< of each channel, as far as it has come
    int64_t _came = 0;                        ///< frames of it
    QMPowers _powers;                         ///< the sum of all stretches and channels
    double _stretches = 0;
};
