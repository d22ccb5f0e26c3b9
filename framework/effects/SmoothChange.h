#pragma once

#include <algorithm>
#include <cstdint>

/// The settings of a live effect, which fade to new ones, so that nothing clicks when the user moves a
/// slider.
template <class Settings> class SmoothChange {
public:
    explicit SmoothChange(const Settings &settings) : _old(settings), _new(settings) {}

    /// Call this at the beginning of each pull. A new change begins only when the current one has finished.
    void follow(const Settings &wanted) {
        if (_done < Frames || wanted == _new)
            return;
        _old = _new;
        _new = wanted;
        _done = 0;
    }
    void advance(int64_t frames) { _done = std::min(_done + frames, Frames); }

    const Settings &before() const { return _old; }
    const Settings &now() const { return _new; }
    /// Returns the share of the new settings after that many frames, from 0 to 1.
    float share(int64_t frame) const { return std::min(float(_done + frame) / Frames, 1.0F); }

private:
    static constexpr int64_t Frames = 1024;

    Settings _old, _new;
    int64_t _done = Frames;
};
