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

    /// Samples that come in for one that goes out, where that may change.
    static constexpr double LeastRatio = 0.2, MostRatio = 5;
    /// One that speeds sound up and slows it down: setRatio() is for this kind alone.
    static Resampler variable(double ratio);
    /// The next samples glide to the new ratio, within 512 that go out, without a click and without a gap.
    void setRatio(double ratio);

    /// Takes all these samples, and gives out as many as are ready and fit. The others come next time, also
    /// without new ones.
    int64_t process(const float *from, int64_t count, float *to, int64_t room);
    /// Gives out what remains when no more samples come: to be called until it answers 0.
    int64_t finish(float *to, int64_t room);

private:
    Resampler(soxr *state, int64_t mostAtOnce) : _state(state), _mostAtOnce(mostAtOnce) {}

    struct Delete {
        void operator()(soxr *state) const;
    };
    std::unique_ptr<soxr, Delete> _state;
    int64_t _mostAtOnce; ///< samples that the library is given
};

} // namespace platform
