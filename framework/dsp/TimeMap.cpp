#include "framework/dsp/TimeMap.h"

#include <algorithm>

// The seconds before and after an onset in which time runs at the original speed, and the time in which it
// returns to the even speed.
static constexpr double Before = 0.023, After = 0.012, Return = 0.12;

void TimeMap::moveTo(double time) {
    while (!_next.empty() && timeOf(_next.front().place) <= time) {
        Mark mark = _next.front();
        mark.time = timeOf(mark.place);
        _last = mark;
        _next.pop_front();
    }
}

void TimeMap::setStretch(double stretch, double time) {
    if (stretch == _stretch)
        return;
    moveTo(time);
    const Place now = placeAt(time);
    if (now.near == Near::None)
        _last = {now.place, time, false};
    else if (now.near == Near::NextOnset)
        moveTo(timeOf(_next.front().place));
    _stretch = stretch;
}

/// Returns how many frames between two onsets may keep their speed, so that the others don't run more than
/// twice as fast or slow as the average.
double TimeMap::mostWithin(double gap) const {
    return _stretch < 1 ? _stretch * gap / (2 - _stretch) : 0.5 * gap / (1 - 0.5 / _stretch);
}

TimeMap::Zones TimeMap::zones() const {
    const auto frames = [&](bool isOnset, double seconds) {
        return isOnset ? std::min(seconds, mostWithin(seconds + Return)) * _rate : 0;
    };
    Zones zones = {frames(_last.isOnset, After), frames(!_next.empty() && _next.front().isOnset, Before)};
    if (const double both = zones.after + zones.before; both > 0 && !_next.empty()) {
        const double share = std::min(1.0, mostWithin(_next.front().place - _last.place) / both);
        zones = {share * zones.after, share * zones.before};
    }
    return zones;
}

/// Returns the value at a time of the line through two points.
static double between(double time, double time1, double place1, double time2, double place2) {
    return time2 > time1 ? place1 + (time - time1) / (time2 - time1) * (place2 - place1) : place2;
}

TimeMap::Place TimeMap::placeAt(double time) const {
    const auto [after, before] = zones();
    if (time <= _last.time + after)
        return {_last.place + time - _last.time, _last.isOnset ? Near::LastOnset : Near::None};
    const double back = Return * _rate;
    const double left = _last.place + after, leftTime = _last.time + after, even = left + back;
    if (_next.empty()) {
        if (after > 0 && time < timeOf(even))
            return {between(time, leftTime, left, timeOf(even), even)};
        return {_last.place + (time - _last.time) / _stretch};
    }
    const Mark &next = _next.front();
    const double right = next.place - before, rightTime = timeOf(next.place) - before, until = right - back;
    if (time >= rightTime)
        return {right + time - rightTime, next.isOnset ? Near::NextOnset : Near::None};
    if (even >= until)
        return {between(time, leftTime, left, rightTime, right)};
    if (time < timeOf(even))
        return {between(time, leftTime, left, timeOf(even), even)};
    if (time < timeOf(until))
        return {between(time, timeOf(even), even, timeOf(until), until)};
    return {between(time, timeOf(until), until, rightTime, right)};
}
