#pragma once

#include "framework/dsp/WindowFunction.h"

#include <array>

/// The mean of a window: what it leaves of the level of a tone.
double windowMean(WindowFunction function);

/// What a tone of amplitude 1 gives in a spectrum, so many bins beside the place where it lies.
double windowResponse(WindowFunction function, double distance);

/// A steady tone between the bins of a spectrum.
struct FittedTone {
    double offset;    ///< from the middle bin, in bins
    double amplitude; ///< of the tone itself, whatever window it was seen through
};
/// The tone that explains five neighbouring magnitudes best. The one in the middle is their peak.
FittedTone fitTone(const std::array<double, 5> &magnitudes, WindowFunction function);
