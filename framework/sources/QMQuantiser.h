#pragma once

#include "framework/sources/QMAudioTransformer.h"
#include "framework/sources/Quantisation.h"

/// Moves the floats of its source to steps of fewer bits.
class QMQuantiser : public QMAudioTransformer {
public:
    using QMAudioTransformer::QMAudioTransformer;

    /// The source with samples that fit into that many bits, as floats. What fits already is left alone.
    static std::shared_ptr<QMAudioSource> quantised(const std::shared_ptr<QMAudioSource> &source, int bits,
                                                    bool dither);

    // To be set before start().
    void setDepth(int bits) { _settings.depth = bits; } ///< at most 24
    void setDither(bool dither) { _settings.dither = dither; }
    /// Dither leaves alone what lies on a step already.
    void setNilpotent(bool nilpotent) { _settings.nilpotent = nilpotent; }

    /// Floats only.
    bool setFormat(const platform::StreamDescription &format) override;
    void start() override;
    void stop() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    Quantisation::Settings _settings;
    std::vector<Quantisation> _parts; ///< of a block, one for each of its buffers; none while stopped
};
