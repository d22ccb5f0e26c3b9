#pragma once

#include <array>

/// Returns the gain of a record player's preamplifier at a frequency above 0 Hz. It decreases between the
/// first and the second corner, and again from the third one on.
double phonoCurve(double frequency, double first, double second, double third);

// The standard curves, normalised to 1 at 1000 Hz:
double RIAA(double frequency);   ///< for playing records
double RIAAi(double frequency);  ///< for cutting records; the inverse of RIAA
double RIAAE(double frequency);  ///< for playing records, with less rumble
double RIAAEi(double frequency); ///< the inverse of RIAAE

/// Recorded actions and batch documents store indices of this array.
inline constexpr std::array curves = {RIAA, RIAAi, RIAAE, RIAAEi};
