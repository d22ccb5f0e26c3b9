#pragma once

#include <QString>
#include <cstdint>
#include <vector>

/// A place where a damaged file has lost sound, in frames at 48 kHz, as Opus counts them.
struct OpusHole {
    int64_t position; ///< in what the decoder delivers, which leaves it out
    int64_t frames;
};

/// Pages tell where their sound belongs.
std::vector<OpusHole> holesInOpus(const QString &path);
