#pragma once

#include <array>

/// How strongly a record player's preamplifier lets frequencies through, above 0 Hz: from the first corner to
/// the second, and from the third on, less and less.
double phonoCurve(double frequency, double first, double second, double third);

// The curves of the standard. They are 1 at 1000 Hz.
double RIAA(double frequency);   ///< for playing records
double RIAAi(double frequency);  ///< the reverse of it, with which records are cut
double RIAAE(double frequency);  ///< for playing, with less rumble
double RIAAEi(double frequency); ///< the reverse of that

/// By the numbers under which recorded actions and batch documents know them.
inline constexpr std::array curves = {RIAA, RIAAi, RIAAE, RIAAEi};
