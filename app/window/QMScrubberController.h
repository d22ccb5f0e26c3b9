#pragma once

#include "app/window/WholeSound.h"

#include <QPointer>

class QMScrubberView;
class QMViewController;

/// Keeps the scrubber of a window up to date, and its window where the user scrubs. The strip may make its
/// views anew at any time.
class QMScrubberController : public QObject {
    Q_OBJECT
public:
    explicit QMScrubberController(QMViewController &controller, QObject *parent = nullptr);

    void setTracks(const WholeSound::Tracks &tracks) { _sound.setTracks(tracks); }
    void setScrubber(QMScrubberView *scrubber);
    void setPlayHead(std::optional<int64_t> position); ///< none: it isn't shown

Q_SIGNALS:
    /// The user moves the play head.
    void playHeadMoved(int64_t position);

private:
    void movedToPosition(double position);
    void reload();
    void showData();
    void showPlayHead();

    QMViewController &_controller;
    WholeSound _sound;
    QPointer<QMScrubberView> _scrubber;
    std::optional<int64_t> _playHead;
};
