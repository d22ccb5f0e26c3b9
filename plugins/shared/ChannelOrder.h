#pragma once

#include <vector>

/// Where Ogg files have the channels that a WAV file lists, one after the other: they put the centre between
/// left and right, and the deep tones last.
std::vector<int> channelsInOgg(int channels);
