#pragma once

#include "framework/dsp/PulledSound.h"

#include <deque>
#include <memory>

class QMFFT;

/// Finds where strokes, plucked strings and syllables begin.
class OnsetFinder {
public:
    explicit OnsetFinder(double rate);
    ~OnsetFinder();

    /// Frames behind a place that it must hear to know all onsets up to there.
    int64_t framesAhead() const;

    /// The onsets between where it stopped the last time and that place, in their order.
    std::vector<int64_t> findTo(int64_t place, const PulledSound &sound);

private:
    struct Band {
        int first, end; ///< bins
    };

    double rise(int64_t hop, const PulledSound &sound);
    std::vector<float> strengths(int64_t hop, const PulledSound &sound);
    bool isOnset() const;
    int64_t exactPlace(int64_t hop, const PulledSound &sound) const;

    const double _rate;
    const int _hop; ///< frames
    const std::unique_ptr<QMFFT> _transform;
    const std::vector<float> _window;
    std::vector<Band> _bands;
    const int64_t _around; ///< hops on each side that tell how much sounds rise anyway

    std::deque<std::vector<float>> _strengths; ///< of the bands, in the last hops
    std::deque<double> _rises;                 ///< from the one that many hops before the next to be judged
    int64_t _measured = 0, _judged = 0;        ///< hops
    int64_t _last;                             ///< onset
};
