#pragma once

#include "framework/sources/QMAudioTransformer.h"

#include <vector>

/// Moves floats to the nearest steps of fewer bits, from where they become integers without further loss.
///
/// Dither makes noise of the error, which is heard less than distortion, and moves most of it to high notes.
class QMQuantiser : public QMAudioTransformer {
public:
    using QMAudioTransformer::QMAudioTransformer;

    /// The source with samples that fit into that many bits, as floats. What fits already is left alone.
    static std::shared_ptr<QMAudioSource> quantised(const std::shared_ptr<QMAudioSource> &source, int bits,
                                                    bool dither);

    // To be set before start().
    void setDepth(int bits) { _depth = bits; } ///< at most 24
    void setDither(bool dither) { _dither = dither; }
    /// Dither leaves alone what lies on a step already.
    void setNilpotent(bool nilpotent) { _nilpotent = nilpotent; }

    /// Floats only.
    bool setFormat(const platform::StreamDescription &format) override;
    void start() override;
    void stop() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    struct Noise {
        uint64_t random[2]; ///< the state of the generator
        double error = 0;   ///< of the last sample, to be made good by the next one
    };
    double dither(double rest, Noise &noise) const;
    void quantise(float *samples, int channels, int64_t frames, Noise *noises) const;

    int _depth = 16;
    bool _dither = false;
    bool _nilpotent = false;
    std::vector<Noise> _noises; ///< one a channel, for each part of a block; none while stopped
};
