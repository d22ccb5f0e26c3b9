#pragma once

#include <cstdint>
#include <memory>

class QMTrack;

/// What a track plays in a range of the timeline, as a track of its own: for whoever reads it while the user
/// goes on. It shares the samples, has what is left there of gaps and envelopes, and counts from the start of
/// the range. Made on the main thread.
class QMTrackProxy {
public:
    static std::shared_ptr<QMTrack> proxyForTrack(const QMTrack &track, int64_t start, int64_t end);
};
