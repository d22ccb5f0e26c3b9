/*
 * Keeps the play head in view during playback and stores zoom levels under number keys. Position
 * changes from the playback controller arrive in followPlayback(), which may scroll and then
 * passes the position on through playHeadMoved. The shared flag _follows remembers whether the
 * head was last in view, so scrolling away from it stops the following and scrolling back resumes
 * it.
 */
#include "app/display/QMStandardSoundWindowController.h"

#include "app/document/QMPlaybackController.h"
#include "platform/system/UserDefaults.h"

static constexpr double PlaceOnNewPage = 0.1; ///< as a fraction of the width

// The controller must not be null, as its position is announced at once.
void QMStandardSoundWindowController::setPlaybackController(QMPlaybackController *controller) {
    _playbackController = controller;
    connect(controller, &QMPlaybackController::playingChanged, this, &QMStandardSoundWindowController::start);
    connect(controller, &QMPlaybackController::playerPosChanged, this,
            &QMStandardSoundWindowController::followPlayback);
    connect(this, &QMScrollableController::viewChanged, this, [this] { _follows = isPlayingInView(); });
    Q_EMIT playHeadMoved(controller->playerPos());
}

bool QMStandardSoundWindowController::isPlaying() const {
    return _playbackController && _playbackController->isPlaying();
}

bool QMStandardSoundWindowController::isPlayingInView() const {
    return isPlaying() && isSeen(double(_playbackController->playerPos()));
}

double QMStandardSoundWindowController::anchor() const {
    return isPlayingInView() ? double(_playbackController->playerPos()) : QMScrollableController::anchor();
}

bool QMStandardSoundWindowController::recallZoom(int key, bool store) {
    if (key < Qt::Key_1 || key > Qt::Key_4)
        return false;
    // Key 3, for instance, gives "QMZoomLevel3".
    const QString name = "QMZoomLevel" + QString::number(key - Qt::Key_0);
    const double zoom = platform::UserDefaults::standard().number(name);
    if (store)
        platform::UserDefaults::standard().setValue(name, zoomLevel());
    else if (zoom > 0.01)
        setZoomLevel(zoom);
    else
        return false;
    return true;
}

void QMStandardSoundWindowController::start() {
    // Set without regard to the view, so that starting outside it still scrolls to the head.
    _follows = isPlaying();
    followPlayback();
}

/// Scrolls to the next page when the play head leaves the visible one.
void QMStandardSoundWindowController::followPlayback() {
    const int64_t position = _playbackController->playerPos();
    const bool wanted = platform::UserDefaults::standard().boolean("QMDisplayFollowsPlayback");
    if (isPlaying() && _follows && wanted && !isSelecting())
        showPosition(position, PlaceOnNewPage);
    // Must come after the scrolling test, which needs the earlier state: a head that has just left
    // the view would otherwise never be followed.
    _follows = isPlayingInView();
    Q_EMIT playHeadMoved(position);
}

#include "moc_QMStandardSoundWindowController.cpp"
