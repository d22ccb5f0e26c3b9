#pragma once

#include "framework/dsp/PulledSound.h"

#include <deque>
#include <memory>

class QMFFT;

/// Finds the onsets of drum strokes, plucked strings and syllables.
class OnsetFinder {
public:
    explicit OnsetFinder(double rate);
    ~OnsetFinder();

    /// Returns how many frames behind a place are needed to find all onsets up to that place.
    int64_t framesAhead() const;

    /// Returns the onsets between the end of the last search and this place, in their order.
    std::vector<int64_t> findTo(int64_t place, const PulledSound &sound);

private:
    struct Band {
        int first, end; ///< as bins
    };

    double rise(int64_t hop, const PulledSound &sound);
    std::vector<float> strengths(int64_t hop, const PulledSound &sound);
    bool isOnset() const;
    int64_t exactPlace(int64_t hop, const PulledSound &sound) const;

    const double _rate;
    const int _hop; ///< in frames
    const std::unique_ptr<QMFFT> _transform;
    const std::vector<float> _window;
    std::vector<Band> _bands;
    const int64_t _around; ///< hops on each side that show how much the sound rises in general

    std::deque<std::vector<float>> _strengths; ///< of the bands, in the last hops
    std::deque<double> _rises;                 ///< begins _around hops before the next hop to be judged
    int64_t _measured = 0, _judged = 0;        ///< numbers of hops
    int64_t _last;                             ///< the place of the last onset
};
