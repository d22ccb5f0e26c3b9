#pragma once

/// How a file has its sound.
struct SoundEncoding {
    bool isLossless = true;
    double rate = 0;
    int bits = 0;    ///< of a sample, where nothing is lost
    int bitRate = 0; ///< in kbit/s, where something is; 0: not known

    bool operator==(const SoundEncoding &) const = default;
};
