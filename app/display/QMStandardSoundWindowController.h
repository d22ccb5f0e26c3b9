#pragma once

#include "app/display/QMScrollableController.h"

class QMPlaybackController;

/// A window that shows a sound in time, and follows what plays it. It may have nothing that does.
class QMStandardSoundWindowController : public QMScrollableController {
    Q_OBJECT
public:
    using QMScrollableController::QMScrollableController;

    QMPlaybackController *playbackController() const { return _playbackController; }
    void setPlaybackController(QMPlaybackController *controller); ///< once; it outlives the window

    /// Each of the keys 1 to 4 has a zoom, which the user stores with Alt. No: it is another key, or has
    /// none.
    bool recallZoom(int key, bool store);

Q_SIGNALS:
    void playHeadMoved(int64_t position); ///< or it has begun to run, or come to rest

protected:
    double anchor() const override;
    bool isPlaying() const;
    bool isPlayingInView() const;
    /// While the user selects with the mouse, no page is turned.
    virtual bool isSelecting() const { return false; }

private:
    void followPlayback();
    void start();

    QMPlaybackController *_playbackController = nullptr;
    bool _follows = false; ///< the user hasn't looked away from the play head
};
