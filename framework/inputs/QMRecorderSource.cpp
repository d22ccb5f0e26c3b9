/*
 * Derives the tracks and channels of a recording from the number of a configuration, and converts
 * volumes to decibels.
 */
#include "framework/inputs/QMRecorderSource.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

const std::vector<QMRecorderSource::Track> &QMRecorderSource::tracksOf(int configuration) {
    // The number of a configuration is the index, so the rows must keep the order of the
    // enumeration.
    static const std::array<std::vector<Track>, Surround + 1> tracks = {{{{2, 1}},
                                                                         {{5, 1}},
                                                                         {{6, 1}},
                                                                         {{0, 2}},
                                                                         {{1, 2}},
                                                                         {{0, 2}, {6, 1}},
                                                                         {{0, 2}, {1, 2}},
                                                                         {{0, 2}, {1, 2}, {6, 1}},
                                                                         {{0, 2}, {1, 2}, {6, 1}, {7, 1}}}};
    // Numbers from settings may be out of range: -1 gives Mono, and 99 gives Surround.
    return tracks[size_t(std::clamp<int>(configuration, Mono, Surround))];
}

int QMRecorderSource::channelsOf(int configuration) {
    const std::vector<Track> &tracks = tracksOf(configuration);
    // For Surround, this is 2 + 2 + 1 + 1 = 6.
    return std::accumulate(tracks.begin(), tracks.end(), 0,
                           [](int sum, const Track &track) { return sum + track.channels; });
}

// The lower limit keeps the logarithm finite: 1 gives 0, 0.1 gives -60, and 0 gives -360.
double QMRecorderSource::decibelsOf(float volume) { return 60 * std::log10(std::max(volume, 1e-6F)); }
