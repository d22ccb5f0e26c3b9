#pragma once

#include <vector>

/// What a stretch of sound is multiplied with before its spectrum is taken, so that tones don't smear over
/// all frequencies: 0 or little at both ends, and 1 in the middle. The numbers are those of settings; all
/// others mean none.
enum class WindowFunction {
    None = 0,
    Blackman = 2,
    Hamming = 3,
    Hann = 4,
    Bartlett = 5,
    Cosine = 6,
    Welch = 7
};

/// A window of so many samples for a single spectrum: the last sample mirrors the first.
std::vector<float> spectrumWindow(WindowFunction function, int size);
/// One for blocks that overlap: the sample behind the last would be like the first. Hann windows that follow
/// each other by half their size add up to 1.
std::vector<float> blockWindow(WindowFunction function, int size);
/// For blocks that overlap by half and are multiplied before and after they are changed: the squares add up
/// to 1.
std::vector<float> sineWindow(int size);

/// Samples as a window leaves them, for a spectrum. A damaged one, which is no number, counts as silence: it
/// would spread over all frequencies.
void applyWindow(const std::vector<float> &window, const float *samples, float *within);
