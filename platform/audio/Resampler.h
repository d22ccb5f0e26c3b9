#pragma once

#include <cstdint>
#include <memory>
#include <optional>

struct soxr;

namespace platform {

/// Changes the sample rate of one channel. The output is aligned with the input in time and has the same
/// duration.
class Resampler {
public:
    /// The precision of the result: 16, 20, 24, 28 or 32 bits.
    enum class Quality { Low, Medium, High, VeryHigh, Highest };

    /// Returns no value if a rate is invalid, or if the rates are too far apart.
    static std::optional<Resampler> create(double fromRate, double toRate, Quality quality);

    /// Takes all samples given, and returns how many it wrote to the output, at most room. Samples that are
    /// left over follow with the next call, which may bring no new input.
    int64_t process(const float *from, int64_t count, float *to, int64_t room);
    /// Writes the samples that remain after the last input. Call it until it returns 0.
    int64_t finish(float *to, int64_t room);

private:
    explicit Resampler(soxr *state) : _state(state) {}

    struct Delete {
        void operator()(soxr *state) const;
    };
    std::unique_ptr<soxr, Delete> _state;
};

} // namespace platform
