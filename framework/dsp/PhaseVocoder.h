#pragma once

#include "framework/dsp/OverlappedSound.h"
#include "framework/dsp/PulledSound.h"

#include <complex>
#include <memory>
#include <span>
#include <vector>

class QMFFT;

/// The source of a piece of stretched sound, and the onsets near it.
struct StretchedPiece {
    static constexpr int64_t None = INT64_MIN / 2;

    int64_t time = 0;           ///< of its middle in the stretched sound
    int64_t place = None;       ///< of its middle in the original sound
    bool isEven = false;        ///< true where the sound isn't stretched
    int64_t onset = None;       ///< the place of the next onset
    int64_t onsetTime = None;   ///< the time of the next onset
    int64_t onsetBefore = None; ///< the time of the last onset

    /// Returns the factor for the volume at a time. It is 0 before an onset that has passed, so that nothing
    /// of it is heard twice.
    float levelAt(int64_t time, double rate) const;
};

/// Joins spectra of a sound at other times than those at which they were taken. The phase of each peak is
/// turned so that its tone continues from one spectrum to the next. All channels are turned by the same
/// angle, which keeps the stereo image, and sound that begins with an onset isn't turned, which keeps the
/// onset sharp.
class PhaseVocoder {
public:
    struct Range {
        double from, to; ///< in hertz; the range fades at both ends over a quarter of an octave
    };
    PhaseVocoder(double rate, int size, int channels, const Range &range);
    ~PhaseVocoder();

    int hop() const { return _size / 4; }

    /// Adds the next pieces, each a hop after the last, using that many threads.
    void add(std::span<const StretchedPiece> pieces, const PulledSound &sound, OverlappedSound &to,
             int threads);

private:
    using Spectrum = std::vector<std::complex<float>>;
    struct Frame;
    struct Peak {
        int bin, end; ///< of its region, which begins at the end of the previous one
    };
    struct Worker;

    void analyse(Frame &frame, const PulledSound &sound, Worker &worker) const;
    void turn(Frame &frame, const Frame &last, const PulledSound &sound);
    void turnPeaks(Frame &frame, const Frame &last) const;
    void keepOnset(Frame &frame, const PulledSound &sound);
    void reducePhaseChanges(Frame &frame) const;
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
    int _first, _end;           ///< the range of bins that are used
    std::vector<float> _levels; ///< of the bins in use
    std::vector<int> _bands;    ///< the end of each band, a third of an octave wide

    std::vector<std::unique_ptr<Worker>> _workers;
    std::vector<std::unique_ptr<Frame>> _frames; ///< begins with the last frame of the previous pieces
    int64_t _onset = StretchedPiece::None;       ///< the onset to which _begins belongs
    std::vector<bool> _begins;                   ///< the bins that become stronger at that onset
};
