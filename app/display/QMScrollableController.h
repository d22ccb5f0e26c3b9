#pragma once

#include "app/display/QMViewController.h"
#include "platform/desktop/Commands.h"

#include <QMainWindow>
#include <optional>
#include <vector>

class QMScrollableView;
class QNativeGestureEvent;
class QScrollBar;
class QWheelEvent;

/// A document's window with views of a stretch of time, or of frequencies, which scroll and zoom together.
/// One position is in one column of pixels in all of them.
///
/// Zooms are positions a point: a large one shows much. The margin is what stays free at both ends, in
/// points. Scrolling never leads further.
class QMScrollableController : public QMainWindow, public platform::CommandTarget, public QMViewController {
    Q_OBJECT
public:
    explicit QMScrollableController(double margin = 0);

    /// The view begins that many points to the right of the others.
    void addView(QMScrollableView *view, double place = 0);

    double length() const { return _length; } ///< in which one can scroll
    void setLength(double length);
    /// Of all views. What showed everything goes on doing so.
    void setViewWidth(double points);

    double leftPos() const override { return _offset; }
    double rightPos() const override { return _offset + _zoom * _width; }
    double viewWidth() const { return _zoom * _width; }
    double display() const { return displayAt(_zoom); } ///< what is seen between the margins
    bool isSeen(double position) const { return leftPos() <= position && position <= rightPos(); }

    void scrollTo(double position) override { scrollToZoom(position, _zoom); }
    void scrollTo(double left, double right) override;
    void scrollToZoom(double position, double zoom);
    void scrollBy(double points) override { scrollTo(_offset - points * _zoom); }
    void showPosition(int64_t position, double proportion) override;
    void fitToView();

    double zoomLevel() const { return _zoom; }
    void setZoomLevel(double zoom); ///< what the user looks at stays where it is

    const platform::CommandTable &commands() const override;

    /// What a turn of the wheel is for. Views with other things to scroll ask, too.
    enum class Wheel { Zoom, Along, Across };
    static Wheel meaningOf(const QWheelEvent &event);

Q_SIGNALS:
    void viewChanged(); ///< another part is seen

protected:
    QScrollBar *scroller() const { return _scroller; }

    /// The zoom to use for one that is wanted.
    virtual double levelFor(double zoom) const;
    /// What keeps its place when the zoom changes; with the mouse, which is that many points from the left.
    virtual double anchor() const { return (leftPos() + rightPos()) / 2; }
    virtual double anchorAt(double x) const { return _offset + x * _zoom; }
    /// Whether a plain wheel zooms, too: where there is nothing that it could scroll.
    virtual bool wheelZooms() const { return false; }

    bool event(QEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    struct View {
        QMScrollableView *view;
        double place;
    };

    bool follow(const QNativeGestureEvent &gesture);
    void zoomIn();
    void zoomOut();
    void zoomAround(double position, double zoom);
    void zoomAt(const QPointF &globalPoint, double amount);
    double displayAt(double zoom) const { return (_width - 2 * _margin) * zoom; }
    void show(const View &view) const;
    void showScroller();
    void followScroller(int value);
    void moveScroller(int action);

    const double _margin;
    double _zoom = 1;
    double _offset;
    double _length = 0;
    double _width = 0; ///< points
    std::vector<View> _views;
    std::optional<QPointF> _swipe; ///< how far the fingers are that may be swiping
    QScrollBar *const _scroller;
};
