#pragma once

/// The peak that a meter holds. It is replaced when a level exceeds its remaining height, which falls by the
/// full scale in 3.5 seconds, so a lower level replaces it after a while. Times are in seconds.
class LevelPeak {
public:
    static constexpr double FullScale = 25;

    /// Returns true if this level becomes the new peak.
    bool take(double level, double now) {
        if (level <= _held - (now - _since) / FallTime * FullScale)
            return false;
        _held = level;
        _since = now;
        return true;
    }

    double held() const { return _held; }
    /// Returns how long the peak is held if no level replaces it.
    double duration() const { return _held / FullScale * FallTime; }

private:
    static constexpr double FallTime = 3.5;

    double _held = 0;
    double _since = 0;
};
