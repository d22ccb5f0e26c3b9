#pragma once

#include "framework/effects/QMRangeTransformer.h"

#include <span>

/// The base of effects that multiply each frame by a gain that depends on its position in the range.
class QMGainEffect : public QMRangeTransformer {
protected:
    /// Sets the gains of the frames that begin at position.
    virtual void findGains(int64_t position, std::span<float> gains) const = 0;

    void transformRange(const platform::AudioBuffers &buffers, int64_t position, int64_t frames) override;
};
