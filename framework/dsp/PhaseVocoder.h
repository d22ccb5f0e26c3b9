#pragma once

#include "framework/dsp/OverlappedSound.h"
#include "framework/dsp/PulledSound.h"

#include <complex>
#include <memory>
#include <span>
#include <vector>

class QMFFT;

/// Where a piece of a stretched sound comes from, and what is near.
struct StretchedPiece {
    static constexpr int64_t None = INT64_MIN / 2;

    int64_t time = 0;           ///< of its middle
    int64_t place = None;       ///< in the sound, of the same
    bool isEven = false;        ///< the sound is not stretched now
    int64_t onset = None;       ///< the place of one that has not gone by yet,
    int64_t onsetTime = None;   ///< and when it comes
    int64_t onsetBefore = None; ///< the time of the last that has gone by

    /// How loud it may be at a time: before an onset that has gone by, nothing of it must be heard.
    float levelAt(int64_t time, double rate) const;
};

/// Puts spectra of a sound together at other times than those at which they were taken. Each peak is turned
/// so that its tone goes on from one to the next. All channels are turned alike, which keeps them together in
/// space, and what begins with an onset isn't turned at all, which keeps it sharp.
class PhaseVocoder {
public:
    struct Range {
        double from, to; ///< hertz, at both ends of which it fades over a quarter of an octave
    };
    PhaseVocoder(double rate, int size, int channels, const Range &range);
    ~PhaseVocoder();

    int hop() const { return _size / 4; }

    /// The next pieces, each a hop behind the last. Side by side on so many threads.
    void add(std::span<const StretchedPiece> pieces, const PulledSound &sound, OverlappedSound &to,
             int threads);

private:
    using Spectrum = std::vector<std::complex<float>>;
    struct Frame;
    struct Peak {
        int bin, end; ///< of its region, which begins at the end of the last one
    };
    struct Worker;

    void analyse(Frame &frame, const PulledSound &sound, Worker &worker) const;
    void turn(Frame &frame, const Frame &last, const PulledSound &sound);
    void turnPeaks(Frame &frame, const Frame &last) const;
    void keepOnset(Frame &frame, const PulledSound &sound);
    void turnHome(Frame &frame) const;
    float fit(const Frame &frame, const Frame &last, int first, int end) const;
    std::vector<float> gains(const Frame &frame, const Frame &last) const;
    void synthesise(Frame &frame, const Frame &last, Worker &worker) const;

    void takeSpectrum(const PulledSound &sound, int channel, int64_t place, Worker &worker,
                      Spectrum &spectrum) const;
    std::vector<float> powersAt(int64_t place, const PulledSound &sound);
    std::vector<Peak> peaksOf(const std::vector<float> &powers) const;

    const double _rate;
    const int _size;
    const int _channels;
    const std::vector<float> _window;
    int _first, _end;           ///< bins that are heard
    std::vector<float> _levels; ///< of the bins heard
    std::vector<int> _bands;    ///< their ends, a third of an octave each

    std::vector<std::unique_ptr<Worker>> _workers;
    std::vector<std::unique_ptr<Frame>> _frames; ///< the last one of the pieces before comes first
    int64_t _onset = StretchedPiece::None;       ///< of which the next is known
    std::vector<bool> _begins;                   ///< the bins that get stronger with it
};
