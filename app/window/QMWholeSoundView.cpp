/*
 * Draws the tracks of a sound as lanes across the full width, with the markers, the play head and
 * a frame around the part that the controller shows. A change of the tracks or the size leads to
 * collect(), which fits the zoom to the width and asks _sound for peaks; when none are
 * outstanding, collected() drops the cached picture and the next paint builds a new one. Dragging
 * the frame only sends limits to the controller, from which the frame is read again when painting.
 * Without a controller there is no frame, and the mouse has no effect.
 */
#include "app/window/QMWholeSoundView.h"

#include "app/display/Looks.h"
#include "app/display/QMViewController.h"
#include "framework/controls/QMNotificationView.h"
#include "framework/editor/QMVelmoraController.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMTrack.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

// Sizes in points:
static constexpr double Grip = 4; ///< around the frame's edges
static constexpr double NarrowestFrame = 8;

QMWholeSoundView::QMWholeSoundView(QWidget *parent) :
    QMScrollableView(parent), _updating(new QMNotificationView(this, 5, tr("Updating..."))) {
    setAccessibleName(tr("Overview"));
    setMouseTracking(true);
    followColours(this, {"QMBackgroundColor", "QMWaveformColor", "QMPlaybackColor"});
    connect(&_sound, &WholeSound::changed, this, &QMWholeSoundView::soundChanged);
    connect(&_sound, &WholeSound::collected, this, &QMWholeSoundView::collected);
    _updating->setFontSize(20);
    _late.setSingleShot(true);
    _late.setInterval(500);
    connect(&_late, &QTimer::timeout, _updating, &QWidget::show);
}

void QMWholeSoundView::setController(QMViewController *controller) {
    _controller = controller;
    update();
}

void QMWholeSoundView::setMarkers(const std::shared_ptr<QMMarkerList> &markers) {
    if (_markers)
        platform::Notifications::ignore(this, QMMarkerList::Changed, _markers);
    _markers = markers;
    if (_markers)
        platform::Notifications::observe(this, QMMarkerList::Changed, _markers,
                                         &QMWholeSoundView::markersChanged);
    update();
}

void QMWholeSoundView::setPlayHead(std::optional<int64_t> position) {
    if (position == _playHead)
        return;
    updatePlayHead();
    _playHead = position;
    updatePlayHead();
}

QRectF QMWholeSoundView::playLine() const { return {columnAt(double(*_playHead)), 0, 1, double(height())}; }

void QMWholeSoundView::updatePlayHead() {
    if (_playHead)
        update(withHalo(playLine()).toAlignedRect());
}

void QMWholeSoundView::addTrack(const std::shared_ptr<QMTrack> &track, int index) {
    WholeSound::Tracks tracks = _sound.tracks();
    tracks.insert(tracks.begin() + std::clamp(index, 0, int(tracks.size())), track);
    _sound.setTracks(tracks);
}

void QMWholeSoundView::removeTrack(const std::shared_ptr<QMTrack> &track) {
    WholeSound::Tracks tracks = _sound.tracks();
    if (std::erase(tracks, track))
        _sound.setTracks(tracks);
}

// The index counts the tracks without the moved one: in A, B, C, moving A to 1 gives B, A, C.
void QMWholeSoundView::moveTrack(const std::shared_ptr<QMTrack> &track, int index) {
    WholeSound::Tracks tracks = _sound.tracks();
    if (!std::erase(tracks, track))
        return;
    tracks.insert(tracks.begin() + std::clamp(index, 0, int(tracks.size())), track);
    _sound.setTracks(tracks);
}

void QMWholeSoundView::setPaused(bool paused) {
    _paused = paused;
    collect();
}

void QMWholeSoundView::soundChanged() {
    collect();
    constexpr int64_t Shortest = 10'000; // in frames
    // The signal is only sent when the limit is crossed, as from 9,999 to 10,000 frames, but not
    // from 10,000 to 20,000.
    if (const bool longEnough = _sound.length() >= Shortest; longEnough != _longEnough) {
        _longEnough = longEnough;
        Q_EMIT longEnoughChanged(longEnough);
    }
}

void QMWholeSoundView::collect() {
    const double room = width() - 2 * Margin;
    if (_paused || room < 1)
        return;
    // The zoom is in frames per point, and the left end is chosen so that frame 0 lies at Margin.
    // If the width were 820 and Margin 10, 1,600,000 frames would give a zoom of 2000 and a left
    // end of -20,000. With two pixels to a point, 1600 peaks of 1000 frames each are asked for. An
    // empty sound counts as one frame, because drawLane() divides by the zoom.
    const double zoom = double(std::max<int64_t>(1, _sound.length())) / room;
    setZoomLevel(zoom, -Margin * zoom);
    _sound.collect(zoom / devicePixelRatioF(), int64_t(std::ceil(room * devicePixelRatioF())));
    // A running timer isn't started again, as frequent changes could then put off the notice
    // forever.
    if (!_late.isActive() && !_updating->isVisible())
        _late.start();
}

void QMWholeSoundView::collected() {
    if (_sound.isCollecting())
        return;
    _late.stop();
    _updating->hide();
    redraw();
}

void QMWholeSoundView::resizeEvent(QResizeEvent *) {
    // The picture of the old size has to go even if collect() returns early, when paused or too
    // narrow.
    redraw();
    collect();
}

void QMWholeSoundView::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    // Comes first because picture() also brings _colours up to date, which the play head uses
    // below.
    painter.drawPixmap(0, 0, picture());
    if (_markers)
        paintMarkers(painter, *_markers, *this, rect());
    drawVisiblePart(painter);
    if (_playHead)
        paintHaloed(painter, playLine(), QMVelmoraController::colorForKey("QMPlaybackColor"),
                    _colours.background);
}

/// Returns a picture of the tracks, which is kept because the frame and the play head move all the time.
const QPixmap &QMWholeSoundView::picture() {
    const Colours colours = {palette().color(QPalette::Window),
                             QMVelmoraController::colorForKey("QMBackgroundColor"),
                             QMVelmoraController::colorForKey("QMWaveformColor")};
    if (!_picture.isNull() && colours == _colours)
        return _picture;
    _colours = colours;
    _picture = QPixmap((QSizeF(size()) * devicePixelRatioF()).toSize());
    _picture.setDevicePixelRatio(devicePixelRatioF());
    _picture.fill(colours.window);

    QPainter painter(&_picture);
    // The height stays a fraction and only the edges are rounded, so the lanes fill the view to
    // its end. Three lanes in 100 points reach from 0 to 32, 33 to 66 and 67 to 99, with one point
    // free below each.
    const double laneHeight = double(height()) / double(std::max<size_t>(1, _sound.lanes().size()));
    double top = 0;
    for (const WholeSound::Lane &lane : _sound.lanes()) {
        drawLane(painter, lane, std::round(top), std::round(top + laneHeight) - 1);
        top += laneHeight;
    }
    return _picture;
}

/// Draws the clips of a track as blocks with their waveforms, and nothing between them.
void QMWholeSoundView::drawLane(QPainter &painter, const WholeSound::Lane &lane, double top,
                                double bottom) const {
    if (lane.clips.empty())
        return;
    const auto fill = [&](int64_t start, int64_t end, double least, const QColor &colour) {
        const double left = columnAt(double(start)), right = columnAt(double(end));
        painter.fillRect(QRectF(left, top, std::max(least, right - left), bottom - top), colour);
    };
    // Relies on the clips being in order of time. One block spans them all, at least a point wide
    // so that a very short track can still be seen.
    fill(lane.clips.front().start, lane.clips.back().end, 1, _colours.background);
    // The step comes from the lane and not from the present zoom, so peaks collected for another
    // width still land at their positions.
    const double width = std::max(lane.step / zoomLevel(), 1 / devicePixelRatioF());
    const double height = 2 * std::ceil((bottom - top) / 2) - 1; // odd, so that silence is a sharp line
    painter.setRenderHint(QPainter::Antialiasing);               // of ten tracks each is a few points high
    for (size_t column = 0; column < lane.peaks.size(); ++column) {
        const double x = posToScreen(double(column) * lane.step);
        paintPeak(painter, lane.peaks[column], {x, top, width, height}, _colours.waveform);
    }
    // The gaps are cleared after the peaks, since a peak can reach past the end of its clip. Where
    // clips touch or overlap, the width is 0 and nothing is cleared.
    for (size_t clip = 1; clip < lane.clips.size(); clip++)
        fill(lane.clips[clip - 1].end, lane.clips[clip].start, 0, _colours.window);
}

void QMWholeSoundView::redraw() {
    _picture = {};
    update();
}

// Needs _controller, which the callers check. A frame that is too narrow grows around its middle:
// 100 to 102 becomes 97 to 105.
QRectF QMWholeSoundView::visiblePart() const {
    const double left = posToScreen(_controller->leftPos()), right = posToScreen(_controller->rightPos());
    const double width = std::max(right - left, NarrowestFrame);
    return {(left + right - width) / 2, 0, width, double(height())};
}

/// Draws the frame around the visible part, unless everything is visible.
void QMWholeSoundView::drawVisiblePart(QPainter &painter) const {
    if (!_controller)
        return;
    const QRectF part = visiblePart();
    if (part.left() <= Margin && part.right() >= width() - Margin)
        return;
    QColor veil = palette().color(QPalette::Window);
    veil.setAlphaF(0.55f);
    painter.fillRect(QRectF(0, 0, part.left(), height()), veil);
    painter.fillRect(QRectF(part.right(), 0, width() - part.right(), height()), veil);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(palette().color(QPalette::Highlight), 2));
    const QRectF frame = part & QRectF(rect());
    painter.drawRoundedRect(frame.adjusted(1, 1, -1, -1), 3, 3);
    painter.restore();
}

// For a frame from 97 to 105, inner is 2. The left edge is then taken from 93 to 99 and the right
// one from 103 to 109, and the 4 points between them move the frame.
QMWholeSoundView::Part QMWholeSoundView::partAt(double x) const {
    const QRectF part = visiblePart();
    const double inner = std::min(Grip, part.width() / 4); // leaves a part of a narrow frame for dragging
    if (x < part.left() - Grip || x > part.right() + Grip)
        return Part::Outside;
    if (x < part.left() + inner)
        return Part::LeftEdge;
    return x > part.right() - inner ? Part::RightEdge : Part::Inside;
}

void QMWholeSoundView::mousePressEvent(QMouseEvent *event) {
    if (event->button() != Qt::LeftButton || !_controller)
        return;
    const double x = event->position().x();
    Part part = partAt(x);
    if (part == Part::Outside) {
        _controller->scrollToMiddle(screenToPos(x));
        part = Part::Inside;
    }
    // The limits are read after the scrolling above, so that a drag which begins outside the frame
    // goes on from the new place.
    _drag = {part, x, _controller->leftPos(), _controller->rightPos()};
}

void QMWholeSoundView::mouseMoveEvent(QMouseEvent *event) {
    if (!_controller)
        return;
    const double x = event->position().x();
    if (!(event->buttons() & Qt::LeftButton)) {
        const Part part = partAt(x);
        setCursor(part == Part::Inside    ? Qt::OpenHandCursor
                  : part == Part::Outside ? Qt::ArrowCursor
                                          : Qt::SizeHorCursor);
        return;
    }
    if (!_drag)
        return;
    // Works on a copy of the state at the press and with the whole way since then. An edge that
    // was held at its limit thus follows the pointer again once that comes back.
    auto [part, pressedAt, left, right] = *_drag;
    const double way = (x - pressedAt) * zoomLevel();
    // One point of the overview, or the present width of the part if that is less. This keeps the
    // lower limit of each clamp from exceeding the upper one, which std::clamp doesn't allow.
    const double least = std::min(zoomLevel(), right - left);
    // Keeps an edge on its side of the frame, and inside the overview.
    if (part == Part::LeftEdge)
        left = std::clamp(left + way, std::min(left, screenToPos(0)), right - least);
    else if (part == Part::RightEdge)
        right = std::clamp(right + way, left + least, std::max(right, screenToPos(width())));
    else
        left += way, right += way;
    _controller->scrollTo(left, right);
}

void QMWholeSoundView::mouseReleaseEvent(QMouseEvent *) { _drag.reset(); }

void QMWholeSoundView::mouseDoubleClickEvent(QMouseEvent *event) {
    if (event->button() == Qt::LeftButton && _controller)
        _controller->moveToSelection();
}

#include "moc_QMWholeSoundView.cpp"
