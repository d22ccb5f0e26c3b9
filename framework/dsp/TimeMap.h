#pragma once

#include <cstdint>
#include <deque>

/// Maps times of a stretched or shortened sound to places in the original. In general time runs evenly, but
/// around each onset of a drum stroke or a syllable it runs at the original speed, so that no onset is
/// smeared or heard twice, and each comes exactly on time. Places and times are in frames.
class TimeMap {
public:
    TimeMap(double rate, double stretch) : _rate(rate), _stretch(stretch) {}

    /// Onsets must be known that far ahead of a place.
    static constexpr double SecondsAhead = 0.3;

    struct Mark {
        double place;
        double time;
        bool isOnset; ///< if false, only the speed changed at this place
    };

    /// Both must be called in the order of their places.
    void addOnset(int64_t place) { _next.push_back({double(place), 0, true}); }
    void setEnd(int64_t place) { _next.push_back({double(place), 0, false}); }

    /// Sets how many frames each original frame becomes, from this time on. An onset that has begun is
    /// finished first.
    void setStretch(double stretch, double time);
    double stretch() const { return _stretch; }

    /// Moves on to a time. Times must not decrease.
    void moveTo(double time);
    enum class Near { None, LastOnset, NextOnset };
    struct Place {
        double place;
        Near near = Near::None; ///< the onset around which time runs at the original speed
    };
    Place placeAt(double time) const;

    /// Returns the time at which a place will be heard if nothing changes before.
    double timeOf(double place) const { return _last.time + (place - _last.place) * _stretch; }
    const Mark &last() const { return _last; }
    /// Returns the next onset or the end, whose time isn't known yet, or null if none is known.
    const Mark *next() const { return _next.empty() ? nullptr : &_next.front(); }

private:
    struct Zones {
        double after, before;
    };
    Zones zones() const;
    double mostWithin(double gap) const;

    const double _rate;
    double _stretch;
    /// At first, a place in the silence before the sound, so that an early onset has room for its zone, too.
    Mark _last = {-SecondsAhead * _rate, -SecondsAhead *_rate *_stretch, false};
    std::deque<Mark> _next;
};
