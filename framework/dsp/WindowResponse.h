#pragma once

#include "framework/dsp/WindowFunction.h"

#include <array>

/// Returns the mean of a window, which is the factor for the level of a tone.
double windowMean(WindowFunction function);

/// Returns the magnitude of a tone with amplitude 1 in a spectrum, at that distance in bins from its
/// frequency.
double windowResponse(WindowFunction function, double distance);

/// A steady tone whose frequency lies between the bins of a spectrum.
struct FittedTone {
    double offset;    ///< in bins, from the middle bin
    double amplitude; ///< of the tone itself, without the effect of the window
};
/// Returns the tone that fits five neighbouring magnitudes best. Their peak must be in the middle.
FittedTone fitTone(const std::array<double, 5> &magnitudes, WindowFunction function);
