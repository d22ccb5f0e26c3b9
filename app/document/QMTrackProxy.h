#pragma once

#include <cstdint>
#include <memory>

class QMTrack;

/// Makes a track of its own from what a track plays in a range of the timeline, so that it can be read while
/// the user goes on editing. The new track shares the samples, has the gaps and envelopes of that range, and
/// begins at 0. Call it on the main thread.
class QMTrackProxy {
public:
    static std::shared_ptr<QMTrack> proxyForTrack(const QMTrack &track, int64_t start, int64_t end);
};
