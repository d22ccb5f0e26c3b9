#pragma once

#include "framework/model/QMSoundQuality.h"
#include "platform/audio/Resampler.h"

#include <vector>

/// Converts channels in the order of Ogg Vorbis to that of WAV files. Mixes them to mono or stereo if another
/// number of channels is wanted, and changes their rate.
class ChannelMix {
public:
    ChannelMix(double rate, int channels, const QMSoundQuality &mix);

    /// Both append interleaved frames to the list. finish() adds those that were held back.
    void add(const float *const *channels, int64_t frames, std::vector<float> &to);
    void finish(std::vector<float> &to);

private:
    void interleave(std::vector<float> &to) const;

    /// For each channel of the mix, the gains of the file's channels.
    std::vector<std::vector<float>> _gains;
    /// One for each channel of the mix; empty if the rate stays the same.
    std::vector<platform::Resampler> _resamplers;
    std::vector<std::vector<float>> _mixed; ///< the next frames for each channel of the mix
};
