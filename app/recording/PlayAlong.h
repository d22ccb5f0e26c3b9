#pragma once

#include "app/recording/TakePlaces.h"

#include <memory>
#include <utility>

class QMMixerPlayer;
class QMPlaybackController;
class QMSoundDocument;
class QMSoundRecorder;

/// Plays a document's tracks to who records another one, and finds the place of each frame of the take.
class PlayAlong {
public:
    /// From a place on the timeline to its end, by the document's transport.
    PlayAlong(QMSoundDocument &document, int64_t begin);
    ~PlayAlong() { stop(); }

    /// Together with the recorder.
    void start();
    void pause();
    /// For good: the transport is the document's again.
    void stop();
    /// Often, while both run.
    void compareWith(const QMSoundRecorder &recorder);

    const TakePlaces &places() const { return _places; }

private:
    std::weak_ptr<QMSoundDocument> _document; ///< until it stops
    const std::shared_ptr<QMMixerPlayer> _player;
    const int64_t _end;
    int64_t _from;                           ///< where it was last started
    std::pair<int64_t, int64_t> _usualRange; ///< of the transport
    int _pauses = 0;
    TakePlaces _places;
};
