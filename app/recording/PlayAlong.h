#pragma once

#include "app/recording/TakePlaces.h"

#include <memory>
#include <utility>

class QMMixerPlayer;
class QMPlaybackController;
class QMSoundDocument;
class QMSoundRecorder;

/// Plays a document's tracks during the recording of another one, and finds out where on the timeline each
/// frame of the take belongs.
class PlayAlong {
public:
    /// Prepares to play with the document's transport, from a position on the timeline to its end.
    PlayAlong(QMSoundDocument &document, int64_t begin);
    ~PlayAlong() { stop(); }

    /// Starts playing. Call it together with the recorder's function.
    void start();
    void pause();
    /// Stops for good, and gives the transport back to the document.
    void stop();
    /// Compares the positions of playback and recording. Call it often while both are running.
    void compareWith(const QMSoundRecorder &recorder);

    const TakePlaces &places() const { return _places; }

private:
    std::weak_ptr<QMSoundDocument> _document; ///< empty after stop()
    const std::shared_ptr<QMMixerPlayer> _player;
    const int64_t _end;
    int64_t _from;                           ///< the position of the last start
    std::pair<int64_t, int64_t> _usualRange; ///< the range that the transport had before
    int _pauses = 0;
    TakePlaces _places;
};
