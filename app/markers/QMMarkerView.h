#pragma once

#include "app/display/QMShadedScrollableView.h"
#include "framework/model/QMMarkerList.h"
#include "platform/events/Notifications.h"

#include <QCoreApplication>
#include <QPointer>
#include <cmath>
#include <functional>
#include <optional>

class QMValueDisplayer;
class QMViewController;

/// The strip with the flags of markers. Dragging a flag moves its marker, and dragging it out of the strip
/// removes the marker. A double click edits it. Only visible markers are processed, so that there may be
/// thousands.
class QMMarkerView : public QMShadedScrollableView {
    Q_OBJECT
public:
    explicit QMMarkerView(QWidget *parent = nullptr);
    QSize sizeHint() const override;

    void setController(QMViewController *controller) { _controller = controller; }
    void setMarkers(const std::shared_ptr<QMMarkerList> &markers);
    const std::shared_ptr<QMMarkerList> &markers() const { return _markers; }
    /// Sets the end of the sound, and the number of visible points behind it. If the last marker's name
    /// doesn't fit in there, its flag is on the left of its position.
    void setEnd(double end, double room);
    void setBeats(float beats) { _beats = beats; } ///< per minute

    /// Returns the place of the flag for the marker at this position.
    QRect boundsForLocation(int64_t position) const;
    std::optional<QMMarker> markerUnder(const QPointF &point) const;

protected:
    void paintEvent(QPaintEvent *event) override;
    bool event(QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    /// A marker that the user is dragging. The list is changed when the mouse button is released.
    struct Drag {
        QMMarker marker;
        QPointF pressedAt;
        bool moves = false; ///< moved further than a trembling hand
        bool removes = false;
        int64_t position = 0;
    };

    void markersChanged(const platform::Notice &);
    QMMarkerList::Markers::const_iterator firstFrom(double position) const;
    void eachFlag(double left, double right,
                  const std::function<void(const QMMarker &, const QRectF &)> &call) const;
    QRectF flagAt(double x, double next, double textWidth) const;
    QRectF lastFlag(QMMarkerList::Markers::const_iterator marker, const QFontMetricsF &metrics) const;
    void drawFlag(QPainter &painter, const QMMarker &marker, const QRectF &flag) const;
    void showDrag(const QPointF &point);
    void endDrag();

    QMViewController *_controller = nullptr;
    std::shared_ptr<QMMarkerList> _markers = std::make_shared<QMMarkerList>();
    double _end = INFINITY;
    double _room = 0; ///< in points
    float _beats = 0;
    std::optional<Drag> _drag;
    QPointer<QMValueDisplayer> _displayer;
};
