#include "app/markers/QMMarkerView.h"

#include "app/display/Looks.h"
#include "app/display/QMViewController.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "framework/controls/QMValueDisplayer.h"
#include "platform/desktop/Appearance.h"

#include <QApplication>
#include <QHelpEvent>
#include <QPainter>
#include <QToolTip>
#include <algorithm>
#include <cmath>

// Sizes in points:
static constexpr double WidestFlag = 200;
static constexpr double NarrowestLetter = 3;
static constexpr int Outside = 20; ///< a flag that is this far from the strip will be removed

QMMarkerView::QMMarkerView(QWidget *parent) : QMShadedScrollableView(parent) {
    setAccessibleName(tr("Markers"));
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setMouseTracking(true);
}

QSize QMMarkerView::sizeHint() const { return {400, QFontMetrics(labelFont(*this)).height() + 5}; }

void QMMarkerView::setMarkers(const std::shared_ptr<QMMarkerList> &markers) {
    platform::Notifications::ignore(this, QMMarkerList::Changed, _markers);
    _markers = markers;
    platform::Notifications::observe(this, QMMarkerList::Changed, _markers, &QMMarkerView::markersChanged);
    update();
}

void QMMarkerView::setEnd(double end, double room) {
    _end = end;
    _room = room;
    update();
}

void QMMarkerView::markersChanged(const platform::Notice &) {
    endDrag(); // the dragged marker may not exist any more
    update();
}

QMMarkerList::Markers::const_iterator QMMarkerView::firstFrom(double position) const {
    const QMMarkerList::Markers &markers = _markers->markers();
    return std::partition_point(markers.begin(), markers.end(), [position](const QMMarker &marker) {
        return double(marker.position) < position;
    });
}

/// Calls a function for the flags in a part of the view, at most one for each column of pixels.
void QMMarkerView::eachFlag(double left, double right,
                            const std::function<void(const QMMarker &, const QRectF &)> &call) const {
    const QFontMetricsF metrics(labelFont(*this));
    const auto end = _markers->markers().end();
    for (auto marker = firstFrom(screenToPos(left - WidestFlag)); marker != end;) {
        const double x = columnAt(double(marker->position));
        const auto next = firstFrom(std::max(screenToPos(x + 1), double(marker->position) + 1));
        if (x > right && next != end)
            return;
        const QRectF flag = next == end ? lastFlag(marker, metrics)
                                        : flagAt(x, columnAt(double(next->position)),
                                                 metrics.horizontalAdvance(marker->name));
        if (flag.left() <= right && flag.right() >= left)
            call(*marker, flag);
        marker = next;
    }
}

/// Returns the place of a flag, which ends before the next one.
QRectF QMMarkerView::flagAt(double x, double next, double textWidth) const {
    return {x, 1, std::max(1.0, std::min({textWidth + 10, WidestFlag, next - x - 1})), height() - 2.0};
}

/// Returns the place of the last flag. It doesn't overlap the flag before it.
QRectF QMMarkerView::lastFlag(QMMarkerList::Markers::const_iterator marker,
                              const QFontMetricsF &metrics) const {
    const double x = columnAt(double(marker->position));
    const QRectF flag = flagAt(x, INFINITY, metrics.horizontalAdvance(marker->name));
    const double room = columnAt(_end) + _room - x;
    if (flag.width() <= room)
        return flag;
    double left = x + 1 - flag.width();
    if (marker != _markers->markers().begin()) {
        const QMMarker &before = *std::prev(marker);
        const double itsWidth = metrics.horizontalAdvance(before.name);
        left = std::max(left, flagAt(columnAt(double(before.position)), x, itsWidth).right() + 1);
    }
    return x + 1 - left > room ? QRectF(left, flag.y(), x + 1 - left, flag.height()) : flag;
}

QRect QMMarkerView::boundsForLocation(int64_t position) const {
    const double x = columnAt(double(position));
    QRectF bounds(x, 0, 1, height());
    eachFlag(x, x, [&](const QMMarker &marker, const QRectF &flag) {
        if (columnAt(double(marker.position)) == x)
            bounds = flag;
    });
    return bounds.toAlignedRect();
}

/// Draws a flag with a rounded free end. Narrow flags, of which there may be thousands, are plain rectangles.
static void fillFlag(QPainter &painter, const QRectF &flag, bool liesLeft, const QColor &colour) {
    constexpr double Corner = 3;
    if (flag.width() < 2 * Corner)
        return painter.fillRect(flag, colour);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setClipRect(flag, Qt::IntersectClip);
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawRoundedRect(flag.adjusted(liesLeft ? 0 : -Corner, 0, liesLeft ? Corner : 0, 0), Corner,
                            Corner);
    painter.restore();
}

/// Returns as much of a name as there is room for, or nothing if that is not a single letter.
static QString shortened(const QString &name, const QFontMetrics &metrics, double room) {
    const QString text = metrics.elidedText(name, Qt::ElideRight, int(room) + 1);
    return !text.isEmpty() && name.startsWith(text.front()) ? text : QString();
}

void QMMarkerView::drawFlag(QPainter &painter, const QMMarker &marker, const QRectF &flag) const {
    const QColor colour = QMMarker::colorForIndex(marker.colorIndex, platform::Appearance::shared().isDark());
    QColor light = colour, pole = colour;
    light.setAlphaF(0.2f);
    pole.setAlphaF(markerOpacity(_markers->markers(), *this));
    const double x = columnAt(double(marker.position));
    const bool liesLeft = flag.x() < x;
    fillFlag(painter, flag, liesLeft, palette().color(QPalette::Window)); // hides flags under a dragged one
    fillFlag(painter, flag, liesLeft, light);
    painter.fillRect(QRectF(x, 0, 1, height()), pole);
    const QRectF text = flag.adjusted(5, 0, -3, 0);
    if (text.width() < NarrowestLetter)
        return; // at once: there may be thousands
    painter.drawText(text, Qt::AlignVCenter | Qt::TextSingleLine,
                     shortened(marker.name, painter.fontMetrics(), text.width()));
}

void QMMarkerView::paintEvent(QPaintEvent *event) {
    QMShadedScrollableView::paintEvent(event);
    QPainter painter(this);
    painter.setFont(labelFont(*this));
    painter.setPen(palette().color(QPalette::WindowText));
    const QRect exposed = event->rect();
    eachFlag(exposed.left(), exposed.right() + 1, [&](const QMMarker &marker, const QRectF &flag) {
        if (!_drag || !_drag->moves || marker != _drag->marker)
            drawFlag(painter, marker, flag);
    });
    if (!_drag || !_drag->moves || _drag->removes)
        return;
    const double width = painter.fontMetrics().horizontalAdvance(_drag->marker.name);
    QMMarker moved = _drag->marker;
    moved.position = _drag->position;
    drawFlag(painter, moved, flagAt(columnAt(double(moved.position)), INFINITY, width));
}

std::optional<QMMarker> QMMarkerView::markerUnder(const QPointF &point) const {
    constexpr double Reach = 3; // the distance from the pole to its left
    std::optional<QMMarker> found;
    eachFlag(point.x(), point.x() + Reach, [&](const QMMarker &marker, const QRectF &) { found = marker; });
    return found;
}

bool QMMarkerView::event(QEvent *event) {
    if (event->type() != QEvent::ToolTip)
        return QMShadedScrollableView::event(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    const std::optional<QMMarker> marker = markerUnder(help->pos());
    QToolTip::showText(help->globalPos(), marker ? "<p>" + marker->name.toHtmlEscaped() + "</p>" : QString(),
                       this);
    return true;
}

void QMMarkerView::mousePressEvent(QMouseEvent *event) {
    if (event->button() != Qt::LeftButton)
        return;
    if (const std::optional<QMMarker> marker = markerUnder(event->position()))
        _drag = {*marker, event->position()};
}

void QMMarkerView::mouseMoveEvent(QMouseEvent *event) {
    if (!(event->buttons() & Qt::LeftButton))
        setCursor(markerUnder(event->position()) ? Qt::SizeHorCursor : Qt::ArrowCursor);
    else if (_drag)
        showDrag(event->position());
}

void QMMarkerView::showDrag(const QPointF &point) {
    const QPointF way = point - _drag->pressedAt;
    _drag->moves = _drag->moves || way.manhattanLength() >= QApplication::startDragDistance();
    if (!_drag->moves)
        return;
    const double x = std::clamp(point.x(), 0.0, double(width())) - _drag->pressedAt.x();
    _drag->position = std::max<int64_t>(0, _drag->marker.position + std::llround(x * zoomLevel()));
    _drag->removes = point.y() < -Outside || point.y() > height() + Outside;
    update();

    if (!_displayer)
        _displayer = new QMValueDisplayer(window());
    const QPointF flag(columnAt(double(_drag->position)), -height() / 2.0);
    _displayer->setValue(_drag->removes
                             ? tr("Remove %1").arg(_drag->marker.name)
                             : QMSoundUnitManager::stringForLength(_drag->position, rate(), double(_beats)));
    _displayer->setLocation(mapTo(window(), (_drag->removes ? point : flag).toPoint()));
}

void QMMarkerView::endDrag() {
    _drag.reset();
    if (_displayer)
        _displayer->release();
    _displayer = nullptr;
    update();
}

void QMMarkerView::mouseReleaseEvent(QMouseEvent *event) {
    if (event->button() != Qt::LeftButton || !_drag)
        return;
    const Drag drag = *_drag;
    endDrag();
    QMMarker moved = drag.marker;
    moved.position = drag.position;
    if (drag.removes)
        _markers->removeMarker(drag.marker);
    else if (drag.moves)
        _markers->replaceMarker(drag.marker, moved);
}

void QMMarkerView::mouseDoubleClickEvent(QMouseEvent *event) {
    const std::optional<QMMarker> marker = markerUnder(event->position());
    if (marker && _controller)
        _controller->editMarker(*marker);
}

#include "moc_QMMarkerView.cpp"
