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

    /// The limits of a variable ratio: input samples per output sample.
    static constexpr double LeastRatio = 0.2, MostRatio = 5;
    /// Creates a resampler whose ratio can change, to speed sound up or slow it down. Only this kind supports
    /// setRatio().
    static Resampler variable(double ratio);
    /// Changes the ratio smoothly over the next 512 output samples, without a click or a gap.
    void setRatio(double ratio);

    /// Takes all samples given, and returns how many it wrote to the output, at most room. Samples that are
    /// left over follow with the next call, which may bring no new input.
    int64_t process(const float *from, int64_t count, float *to, int64_t room);
    /// Writes the samples that remain after the last input. Call it until it returns 0.
    int64_t finish(float *to, int64_t room);

private:
    Resampler(soxr *state, int64_t mostAtOnce) : _state(state), _mostAtOnce(mostAtOnce) {}

    struct Delete {
        void operator()(soxr *state) const;
    };
    std::unique_ptr<soxr, Delete> _state;
    int64_t _mostAtOnce; ///< the largest number of samples to give to the library in one call
};

} // namespace platform
