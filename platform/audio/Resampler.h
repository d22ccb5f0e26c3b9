#pragma once

#include <cstdint>
#include <memory>
#include <optional>

struct soxr;

namespace platform {

/// Changes the sample rate of one channel. Every sample comes out at its own time, and all together last as
/// long as what came in.
class Resampler {
public:
    /// How clean the result is: to 16, 20, 24, 28 and 32 bits.
    enum class Quality { Low, Medium, High, VeryHigh, Highest };

    /// None when the rates are no rates, or too far apart.
    static std::optional<Resampler> create(double fromRate, double toRate, Quality quality);

    /// Takes all these samples, and gives out as many as are ready and fit. The others come next time, also
    /// without new ones.
    int64_t process(const float *from, int64_t count, float *to, int64_t room);
    /// Gives out what remains when no more samples come: to be called until it answers 0.
    int64_t finish(float *to, int64_t room);

private:
    explicit Resampler(soxr *state) : _state(state) {}

    struct Delete {
        void operator()(soxr *state) const;
    };
    std::unique_ptr<soxr, Delete> _state;
};

} // namespace platform
