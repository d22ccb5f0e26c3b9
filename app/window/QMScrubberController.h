#pragma once

#include "app/window/WholeSound.h"

#include <QPointer>

class QMScrubberView;
class QMViewController;

/// Keeps a window's scrubber up to date, and tells the window where the user scrubs. The strip may replace
/// the scrubber at any time.
class QMScrubberController : public QObject {
    Q_OBJECT
public:
    explicit QMScrubberController(QMViewController &controller, QObject *parent = nullptr);

    void setTracks(const WholeSound::Tracks &tracks) { _sound.setTracks(tracks); }
    void setScrubber(QMScrubberView *scrubber);
    void setPlayHead(std::optional<int64_t> position); ///< nullopt hides the play head

Q_SIGNALS:
    /// Emitted when the user moves the play head.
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
