#pragma once

#include "framework/sources/QMAudioTransformer.h"
#include "framework/sources/Quantisation.h"

/// Reduces the floats of its source to fewer bits.
class QMQuantiser : public QMAudioTransformer {
public:
    using QMAudioTransformer::QMAudioTransformer;

    /// Returns the source with samples that fit into that many bits, still as floats. Samples that already
    /// fit stay unchanged.
    static std::shared_ptr<QMAudioSource> quantised(const std::shared_ptr<QMAudioSource> &source, int bits,
                                                    bool dither);

    // Call these functions before start().
    void setDepth(int bits) { _settings.depth = bits; } ///< at most 24
    void setDither(bool dither) { _settings.dither = dither; }
    /// If true, dither doesn't change samples that already fit into the bits.
    void setNilpotent(bool nilpotent) { _settings.nilpotent = nilpotent; }

    /// Supports only floats.
    bool setFormat(const platform::StreamDescription &format) override;
    void start() override;
    void stop() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    Quantisation::Settings _settings;
    std::vector<Quantisation> _parts; ///< one for each buffer of a block; empty while stopped
};
