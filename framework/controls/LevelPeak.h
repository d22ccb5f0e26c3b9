#pragma once

/// The peak that a meter holds: it stays until a level is above what is left of it, which falls by the full
/// scale in 3.5 seconds. So a lower level replaces it after a while. Times are in seconds.
class LevelPeak {
public:
    static constexpr double FullScale = 25;

    /// Yes: this level is the peak from now on.
    bool take(double level, double now) {
        if (level <= _held - (now - _since) / FallTime * FullScale)
            return false;
        _held = level;
        _since = now;
        return true;
    }

    double held() const { return _held; }
    /// How long it is held when nothing replaces it.
    double duration() const { return _held / FullScale * FallTime; }

private:
    static constexpr double FallTime = 3.5;

    double _held = 0;
    double _since = 0;
};
