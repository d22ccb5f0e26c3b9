#pragma once

#include "framework/sources/QMBasicAudioTransformer.h"

#include <atomic>

/// Passes sound on unchanged, and measures its highest level.
class PeakMeter : public QMBasicAudioTransformer {
public:
    using QMBasicAudioTransformer::QMBasicAudioTransformer;

    /// Returns the highest level of float samples since start(). Values above 1 are lost when the samples are
    /// converted to integers.
    float peak() const { return _peak; }

    bool handlesFormat(const platform::StreamDescription &format) const override { return format == _format; }
    platform::StreamDescription closestFormatTo(const platform::StreamDescription &) const override {
        return _format;
    }
    void start() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    /// Includes samples of the source that bypass this object. Thread-safe.
    void note(const float *samples, int64_t count);

private:
    std::atomic<float> _peak = 0;
};
