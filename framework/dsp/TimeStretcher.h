#pragma once

#include "framework/dsp/OnsetFinder.h"
#include "framework/dsp/OverlappedSound.h"
#include "framework/dsp/PhaseVocoder.h"
#include "framework/dsp/PulledSound.h"
#include "framework/dsp/TimeMap.h"

/// Makes sound longer or shorter, and leaves its pitch as it is. Strokes and syllables stay sharp, and come
/// when they should. It gives the same whatever the number of threads.
class TimeStretcher {
public:
    enum class Quality {
        Quick, ///< lays pieces over each other where they fit: voices keep their shape
        Best   ///< works on spectra, so that chords and whole pieces of music sound clean
    };
    static constexpr double Least = 0.04, Most = 25;

    /// Threads that work side by side: with several it pulls a few seconds at a time.
    TimeStretcher(double rate, int channels, Quality quality, double stretch, PulledSound::Source source,
                  int threads = 1);

    /// From now on, a frame becomes so many.
    void setStretch(double stretch);

    /// Fills the buffers, and answers how many frames there were: less only at the end.
    int64_t process(const platform::AudioBuffers &to, int64_t frames);
    /// Which frame of the sound comes next, more or less.
    int64_t place() const;

private:
    using Pieces = std::vector<StretchedPiece>;

    void makeNext();
    Pieces nextPieces();
    void hear(int64_t place);
    StretchedPiece nextPiece();
    int64_t placeFor(const TimeMap::Place &even) const;
    void make(const Pieces &pieces);
    void makeQuickly(const Pieces &pieces);

    const double _rate;
    const Quality _quality;
    const int _threads;
    const int _hop; ///< frames from piece to piece
    PulledSound _sound;
    OnsetFinder _onsets;
    TimeMap _map;
    bool _endKnown = false;

    int64_t _time = 0;                     ///< of the next piece
    int64_t _place = StretchedPiece::None; ///< of the last
    Pieces _next;                          ///< those that are to be made next, if that is known already

    const std::vector<float> _fade; ///< of a quick piece
    PhaseVocoder _low, _high;
    std::vector<OverlappedSound> _made; ///< by each of the two; the first also holds what is made quickly
    int64_t _ready = 0, _taken = 0;     ///< frames of that
};
