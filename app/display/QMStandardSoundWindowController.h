#pragma once

#include "app/display/QMScrollableController.h"

class QMPlaybackController;

/// The window of a sound, which follows the playback. Some windows have no player.
class QMStandardSoundWindowController : public QMScrollableController {
    Q_OBJECT
public:
    using QMScrollableController::QMScrollableController;

    QMPlaybackController *playbackController() const { return _playbackController; }
    /// Call it only once, with a controller that outlives the window.
    void setPlaybackController(QMPlaybackController *controller);

    /// Each of the keys 1 to 4 has a zoom, which the user stores with Alt. Returns false for other keys, and
    /// if nothing has been stored.
    bool recallZoom(int key, bool store);

Q_SIGNALS:
    void playHeadMoved(int64_t position); ///< also emitted when it starts and stops moving

protected:
    double anchor() const override;
    bool isPlaying() const;
    bool isPlayingInView() const;
    /// Returns whether the user is selecting with the mouse. Meanwhile, the window doesn't follow the
    /// playback.
    virtual bool isSelecting() const { return false; }

private:
    void followPlayback();
    void start();

    QMPlaybackController *_playbackController = nullptr;
    bool _follows = false; ///< the user hasn't scrolled away from the play head
};
