#pragma once

#include "framework/effects/QMRangeTransformer.h"

#include <span>

/// The base of effects that make frames louder or quieter by where they lie in the range.
class QMGainEffect : public QMRangeTransformer {
protected:
    /// The gains of the frames from a position on.
    virtual void findGains(int64_t position, std::span<float> gains) const = 0;

    void transformRange(const platform::AudioBuffers &buffers, int64_t position, int64_t frames) override;
};
