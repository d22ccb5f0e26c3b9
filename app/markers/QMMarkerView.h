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

/// The strip with the flags of the markers. A flag can be dragged to another place, or out of the strip to
/// remove it; a double click edits it. It looks at the markers in sight alone, so that there may be
/// thousands.
class QMMarkerView : public QMShadedScrollableView {
    Q_OBJECT
public:
    explicit QMMarkerView(QWidget *parent = nullptr);
    QSize sizeHint() const override;

    void setController(QMViewController *controller) { _controller = controller; }
    void setMarkers(const std::shared_ptr<QMMarkerList> &markers);
    const std::shared_ptr<QMMarkerList> &markers() const { return _markers; }
    /// Where the sound ends, and how many points can be seen behind that. If the name of the last marker
    /// needs more, its flag lies to the left.
    void setEnd(double end, double room);
    void setBeats(float beats) { _beats = beats; } ///< a minute

    /// The flag of the marker at this place.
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
    /// A marker that the user holds. The list doesn't know of it until he lets go.
    struct Drag {
        QMMarker marker;
        QPointF pressedAt;
        bool moves = false; ///< further than a hand trembles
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
    double _room = 0; ///< points
    float _beats = 0;
    std::optional<Drag> _drag;
    QPointer<QMValueDisplayer> _displayer;
};
