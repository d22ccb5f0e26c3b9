#pragma once

#include <cstddef>
#include <cstdint>

// A-law and µ-law, by which telephones keep a sample in a byte.

enum class SampleCode { ALaw, MuLaw };

/// Floats, of which full scale is 1.
void decodeSamples(SampleCode code, const std::byte *from, float *to, int64_t count);
/// 16-bit samples, each to the nearest value that there is.
void encodeSamples(SampleCode code, const int16_t *from, std::byte *to, int64_t count);
