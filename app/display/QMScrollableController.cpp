#include "app/display/QMScrollableController.h"

#include "app/display/QMScrollableView.h"
#include "platform/desktop/TabKey.h"
#include "platform/system/UserDefaults.h"

#include <QApplication>
#include <QNativeGestureEvent>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QWheelEvent>
#include <algorithm>
#include <cmath>

static constexpr double SmallestZoom = 0.05;
static constexpr double ZoomStep = 1.7;
static constexpr double PageStep = 0.8; ///< as a fraction of the visible part
static constexpr double ScrollerSteps = 1 << 30;
static constexpr double Notch = 120;     ///< the angle delta of one notch of a wheel
static constexpr double LeastSwipe = 40; ///< in points

QMScrollableController::QMScrollableController(double margin) :
    _margin(margin), _offset(-margin), _scroller(new QScrollBar(Qt::Horizontal, this)) {
    _scroller->setFocusPolicy(Qt::NoFocus);
    connect(_scroller, &QScrollBar::valueChanged, this, &QMScrollableController::followScroller);
    connect(_scroller, &QScrollBar::actionTriggered, this, &QMScrollableController::moveScroller);
}

void QMScrollableController::addView(QMScrollableView *view, double place) {
    _views.push_back({view, place});
    show(_views.back());
    connect(view, &QObject::destroyed, this,
            [this, view] { std::erase_if(_views, [view](const View &each) { return each.view == view; }); });
}

void QMScrollableController::show(const View &view) const {
    view.view->setZoomLevel(_zoom, _offset - view.place * _zoom);
}

void QMScrollableController::setLength(double length) {
    _length = length;
    scrollTo(_offset); // the end may have moved closer
    showScroller();
}

void QMScrollableController::setViewWidth(double points) {
    const bool showedAll = _width == 0 || std::abs(display() - _length) < _zoom;
    _width = points;
    if (showedAll && _length > 0)
        fitToView();
    else
        scrollTo(_offset);
    showScroller();
}

double QMScrollableController::levelFor(double zoom) const { return std::max(zoom, SmallestZoom); }

void QMScrollableController::scrollToZoom(double position, double zoom) {
    zoom = levelFor(zoom);
    const double margin = _margin * zoom;
    position = std::max(std::min(position, _length - displayAt(zoom) - margin), -margin);
    if (std::abs(position - _offset) < 1e-6 && std::abs(zoom / _zoom - 1) < 1e-10)
        return;
    _offset = position;
    _zoom = zoom;
    std::ranges::for_each(_views, [this](const View &view) { show(view); });
    showScroller();
    Q_EMIT viewChanged();
}

void QMScrollableController::scrollTo(double left, double right) {
    if (_width > 0)
        scrollToZoom(left, (right - left) / _width);
}

void QMScrollableController::showPosition(int64_t position, double proportion) {
    if (!isSeen(double(position)))
        scrollTo(double(position) - proportion * viewWidth());
}

void QMScrollableController::fitToView() {
    const double margin = _margin * _length / std::max(10.0, _width - 2 * _margin);
    scrollTo(-margin, _length + margin);
}

// Zooming

void QMScrollableController::zoomAround(double position, double zoom) {
    zoom = levelFor(zoom);
    scrollToZoom(position - zoom / _zoom * (position - _offset), zoom);
}

void QMScrollableController::setZoomLevel(double zoom) { zoomAround(anchor(), zoom); }

void QMScrollableController::zoomIn() { setZoomLevel(_zoom / ZoomStep); }
void QMScrollableController::zoomOut() { setZoomLevel(_zoom * ZoomStep); }

const platform::CommandTable &QMScrollableController::commands() const {
    static const platform::CommandTable table = platform::CommandTable()
                                                    .add("zoomIn:", &QMScrollableController::zoomIn)
                                                    .add("zoomOut:", &QMScrollableController::zoomOut);
    return table;
}

/// Zooms around a point. An amount above 0 zooms in.
void QMScrollableController::zoomAt(const QPointF &globalPoint, double amount) {
    const double zoom = _zoom * std::exp(-amount);
    const double x =
        _views.empty() ? -1 : _views.front().view->mapFromGlobal(globalPoint).x() + _views.front().place;
    const double position = anchorAt(x);
    if (x >= 0 && x <= _width && position <= _length)
        zoomAround(position, zoom);
    else
        setZoomLevel(zoom);
}

QMScrollableController::Wheel QMScrollableController::meaningOf(const QWheelEvent &event) {
    const QPoint turned = event.angleDelta();
    if (event.modifiers() & Qt::ShiftModifier || std::abs(turned.x()) > std::abs(turned.y()))
        return Wheel::Along;
    const bool inverted = platform::UserDefaults::standard().boolean("QMInvertScrollingBehaviour");
    return event.modifiers().testFlag(Qt::ControlModifier) != inverted ? Wheel::Zoom : Wheel::Across;
}

/// Turns that scroll a list of tracks don't get here, so the wheel also scrolls the time without a modifier.
void QMScrollableController::wheelEvent(QWheelEvent *event) {
    // Qt's pixels are no measure on X11: a notch has 15 or 120 of them, depending on the driver.
    const QPoint turned = event->angleDelta();
    const double amount = (std::abs(turned.x()) > std::abs(turned.y()) ? turned.x() : turned.y()) / Notch;
    const Wheel meaning = meaningOf(*event);
    if (meaning == Wheel::Zoom || (meaning == Wheel::Across && wheelZooms()))
        zoomAt(event->globalPosition(), amount * 0.05 * QApplication::wheelScrollLines());
    else
        scrollBy(amount * _width / 10);
}

bool QMScrollableController::focusNextPrevChild(bool next) { return platform::moveFocusAsRead(*this, next); }

bool QMScrollableController::event(QEvent *event) {
    return event->type() == QEvent::NativeGesture ? follow(*static_cast<QNativeGestureEvent *>(event))
                                                  : QMainWindow::event(event);
}

/// Handles touchpad gestures. Pinching zooms, even if the fingers drift meanwhile. Swiping scrolls to the
/// start or to the end of the sound.
bool QMScrollableController::follow(const QNativeGestureEvent &gesture) {
    switch (gesture.gestureType()) {
    case Qt::BeginNativeGesture:
        _swipe = QPointF();
        return true;
    case Qt::PanNativeGesture:
        if (_swipe)
            *_swipe += gesture.delta();
        return true;
    case Qt::ZoomNativeGesture:
        _swipe.reset();
        zoomAt(gesture.globalPosition(), gesture.value());
        return true;
    case Qt::EndNativeGesture:
        if (_swipe && std::abs(_swipe->x()) > std::max(LeastSwipe, std::abs(_swipe->y())))
            scrollTo(_swipe->x() > 0 ? 0 : _length);
        _swipe.reset();
        return true;
    default:
        return false;
    }
}

// The scroll bar. Its whole range stands for the length, whatever that is.

void QMScrollableController::showScroller() {
    const QSignalBlocker ownChange(_scroller);
    const double display = std::max(0.0, this->display()); // the width may still be too small
    const bool canScroll = _length - display > _zoom;      // at least by one point
    const double seen = canScroll ? display / _length : 1;
    const int page = std::max(1, int(seen * ScrollerSteps));
    _scroller->setEnabled(canScroll);
    _scroller->setRange(0, int(ScrollerSteps) - page);
    _scroller->setPageStep(page);
    _scroller->setSingleStep(std::max(1, page / 10));
    if (canScroll)
        _scroller->setValue(int((_offset + _margin * _zoom) / _length * ScrollerSteps));
}

void QMScrollableController::followScroller(int value) {
    scrollTo(value / ScrollerSteps * _length - _margin * _zoom);
}

/// Scrolls by a page, and keeps a part of the old one visible.
void QMScrollableController::moveScroller(int action) {
    const int page = int(PageStep * _scroller->pageStep());
    if (action == QAbstractSlider::SliderPageStepAdd)
        _scroller->setSliderPosition(std::min(_scroller->value(), _scroller->maximum() - page) + page);
    else if (action == QAbstractSlider::SliderPageStepSub)
        _scroller->setSliderPosition(std::max(_scroller->value(), page) - page);
}

#include "moc_QMScrollableController.cpp"
