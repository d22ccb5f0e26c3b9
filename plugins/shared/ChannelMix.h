#pragma once

#include "framework/model/QMSoundQuality.h"
#include "platform/audio/Resampler.h"

#include <vector>

/// Puts channels in the order of Ogg Vorbis into that of WAV files, or turns them into a mono or stereo
/// mix where another number of them is wanted, and changes their rate.
class ChannelMix {
public:
    ChannelMix(double rate, int channels, const QMSoundQuality &mix);

    /// Both add interleaved frames to those that are there: the last of them come at the end.
    void add(const float *const *channels, int64_t frames, std::vector<float> &to);
    void finish(std::vector<float> &to);

private:
    void interleave(std::vector<float> &to) const;

    std::vector<std::vector<float>> _gains;       ///< for each channel of the mix, of those of the file
    std::vector<platform::Resampler> _resamplers; ///< likewise; none where the rate stays
    std::vector<std::vector<float>> _mixed;       ///< likewise, what comes next
};
