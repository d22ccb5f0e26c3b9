#include "platform/audio/Resampler.h"

#include <cstdint>
#include <soxr.h>

namespace platform {

void Resampler::Delete::operator()(soxr *state) const { soxr_delete(state); }

static unsigned long recipe(Resampler::Quality quality) {
    switch (quality) {
    case Resampler::Quality::Low:
        return SOXR_16_BITQ;
    case Resampler::Quality::Medium:
        return SOXR_20_BITQ;
    case Resampler::Quality::High:
        return SOXR_24_BITQ;
    case Resampler::Quality::VeryHigh:
        return SOXR_28_BITQ;
    case Resampler::Quality::Highest:
        break;
    }
    return SOXR_32_BITQ;
}

std::optional<Resampler> Resampler::create(double fromRate, double toRate, Quality quality) {
    // The library hangs or crashes with values that aren't a number, and far beyond these limits.
    const double ratio = fromRate / toRate;
    if (!(fromRate > 0 && ratio > 1e-6 && ratio < 1e6))
        return {};
    const soxr_quality_spec_t specification = soxr_quality_spec(recipe(quality), SOXR_HI_PREC_CLOCK);
    soxr_error_t error = nullptr;
    soxr *state = soxr_create(fromRate, toRate, 1, &error, nullptr, &specification, nullptr);
    return error ? std::nullopt : std::optional(Resampler(state));
}

int64_t Resampler::process(const float *from, int64_t count, float *to, int64_t room) {
    size_t given = 0;
    soxr_process(_state.get(), from, size_t(count), nullptr, to, size_t(room), &given);
    return int64_t(given);
}

int64_t Resampler::finish(float *to, int64_t room) {
    size_t given = 0;
    soxr_process(_state.get(), nullptr, 0, nullptr, to, size_t(room), &given);
    return int64_t(given);
}

} // namespace platform
