#pragma once

#include "app/equalizers/QMNoiseProfile.h"
#include "framework/sources/QMFloatTransformer.h"

#include <mutex>
#include <optional>

/// Learns a noise from the sound that passes through it, without changing the sound.
class QMNoiseLearner : public QMFloatTransformer {
public:
    /// Switches learning on or off; at first it is on. Switching it on forgets the previous noise. Can be
    /// called on any thread, even while another one pulls sound.
    void setProcessing(bool on);
    /// Returns the learned noise, or nullopt if there was no sound.
    std::optional<QMNoiseProfile> profile() const;

    void start() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    mutable std::mutex _mutex; // guards the following members
    bool _processing = true;
    std::unique_ptr<QMPowerMeter> _meter;
    std::vector<std::vector<float>> _stretch; ///< the block that is being collected, for each channel
    int64_t _came = 0;                        ///< the number of frames in that block
    QMPowers _powers;                         ///< the sum of all blocks and channels
    double _stretches = 0;
};
