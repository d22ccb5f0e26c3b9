#pragma once

#include <vector>

/// Functions that multiply a block of sound before its spectrum is taken, so that tones don't spread over all
/// frequencies: 0 or little at both ends, and 1 in the middle. The numbers are those of settings; any other
/// number means None.
enum class WindowFunction {
    None = 0,
    Blackman = 2,
    Hamming = 3,
    Hann = 4,
    Bartlett = 5,
    Cosine = 6,
    Welch = 7
};

/// Returns a window for a single spectrum, in which the last sample mirrors the first.
std::vector<float> spectrumWindow(WindowFunction function, int size);
/// Returns a periodic window for overlapping blocks: the sample after the last would equal the first. Hann
/// windows that overlap by half add up to 1.
std::vector<float> blockWindow(WindowFunction function, int size);
/// Returns a window for blocks that overlap by half and are multiplied both before and after they are
/// changed: the squares add up to 1.
std::vector<float> sineWindow(int size);

/// Multiplies samples by a window, for a spectrum. Samples that aren't a number count as 0, because they
/// would spread over all frequencies.
void applyWindow(const std::vector<float> &window, const float *samples, float *within);
