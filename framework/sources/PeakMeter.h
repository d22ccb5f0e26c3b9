#pragma once

#include "framework/sources/QMBasicAudioTransformer.h"

#include <atomic>

/// Lets sound pass as it is, and notes how loud it gets.
class PeakMeter : public QMBasicAudioTransformer {
public:
    using QMBasicAudioTransformer::QMBasicAudioTransformer;

    /// The highest level since start(), of floats. What is above 1 gets lost where samples are whole numbers.
    float peak() const { return _peak; }

    bool handlesFormat(const platform::StreamDescription &format) const override { return format == _format; }
    platform::StreamDescription closestFormatTo(const platform::StreamDescription &) const override {
        return _format;
    }
    void start() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    /// For samples of the source that somebody takes past this. Any thread.
    void note(const float *samples, int64_t count);

private:
    std::atomic<float> _peak = 0;
};
