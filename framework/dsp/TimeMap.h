#pragma once

#include <cstdint>
#include <deque>

/// Says which place of a sound is heard when, while it is stretched or shortened. On the whole time runs
/// evenly, but around each onset of a stroke or a syllable it runs as it did, so that none is smeared or
/// heard twice, and each comes exactly when it should. Places and times are frames.
class TimeMap {
public:
    TimeMap(double rate, double stretch) : _rate(rate), _stretch(stretch) {}

    /// How far ahead of a place onsets have to be known.
    static constexpr double SecondsAhead = 0.3;

    struct Mark {
        double place;
        double time;
        bool isOnset; ///< else time only ran differently before it
    };

    /// In their order.
    void addOnset(int64_t place) { _next.push_back({double(place), 0, true}); }
    void setEnd(int64_t place) { _next.push_back({double(place), 0, false}); }

    /// From this time on, a frame becomes so many. An onset that has begun is finished.
    void setStretch(double stretch, double time);
    double stretch() const { return _stretch; }

    /// Each time is at least the one before.
    void moveTo(double time);
    enum class Near { None, LastOnset, NextOnset };
    struct Place {
        double place;
        Near near = Near::None; ///< there, time runs as it did
    };
    Place placeAt(double time) const;

    /// If nothing changes before.
    double timeOf(double place) const { return _last.time + (place - _last.place) * _stretch; }
    const Mark &last() const { return _last; }
    /// Its time isn't known yet. Null: there is none, as far as is known.
    const Mark *next() const { return _next.empty() ? nullptr : &_next.front(); }

private:
    struct Zones {
        double after, before;
    };
    Zones zones() const;
    double mostWithin(double gap) const;

    const double _rate;
    double _stretch;
    Mark _last = {0, 0, false};
    std::deque<Mark> _next;
};
