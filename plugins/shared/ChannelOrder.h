#pragma once

#include <vector>

/// Returns for the channels in the order of a WAV file their positions in an Ogg file, which has the centre
/// between left and right, and the low frequencies last.
std::vector<int> channelsInOgg(int channels);
