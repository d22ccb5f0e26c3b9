#pragma once

#include <cstddef>
#include <cstdint>

// A-law and µ-law, with which telephones store a sample in a byte.

enum class SampleCode { ALaw, MuLaw };

/// Decodes to floats, with full scale as 1.
void decodeSamples(SampleCode code, const std::byte *from, float *to, int64_t count);
/// Encodes 16-bit samples. Each gets the code with the nearest value.
void encodeSamples(SampleCode code, const int16_t *from, std::byte *to, int64_t count);
