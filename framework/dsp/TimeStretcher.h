#pragma once

#include "framework/dsp/OnsetFinder.h"
#include "framework/dsp/OverlappedSound.h"
#include "framework/dsp/PhaseVocoder.h"
#include "framework/dsp/PulledSound.h"
#include "framework/dsp/TimeMap.h"

/// Changes the duration of sound without changing its pitch. Drum strokes and syllables stay sharp and come
/// on time. The result doesn't depend on the number of threads.
class TimeStretcher {
public:
    enum class Quality {
        Quick, ///< overlaps pieces where they fit best: voices keep their character
        Best   ///< works on spectra: chords and whole pieces of music sound clean
    };
    static constexpr double Least = 0.04, Most = 25;

    /// With several threads it pulls a few seconds at a time.
    TimeStretcher(double rate, int channels, Quality quality, double stretch, PulledSound::Source source,
                  int threads = 1);

    /// Sets how many frames each frame becomes from now on.
    void setStretch(double stretch);

    /// Fills the buffers, and returns the number of frames: fewer than asked for only at the end.
    int64_t process(const platform::AudioBuffers &to, int64_t frames);
    /// Returns the approximate position in the original sound of the next frame.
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
    const int _hop; ///< frames between the beginnings of two pieces
    PulledSound _sound;
    OnsetFinder _onsets;
    TimeMap _map;
    bool _endKnown = false;

    int64_t _time = 0;                     ///< of the next piece
    int64_t _place = StretchedPiece::None; ///< of the last piece
    Pieces _next;                          ///< the next pieces, if they are known already

    const std::vector<float> _fade; ///< of a piece of quality Quick
    PhaseVocoder _low, _high;
    /// The output of _low and _high; the first one also gets pieces of quality Quick.
    std::vector<OverlappedSound> _made;
    int64_t _ready = 0, _taken = 0; ///< numbers of output frames
};
