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

/// The window of a document whose views show a range of time or of frequencies, and scroll and zoom together.
/// A position is in the same column of pixels in all of them.
///
/// Zooms are positions per point, so a large zoom shows much. The margin, in points, stays free at both ends
/// of the document, and limits scrolling.
class QMScrollableController : public QMainWindow, public platform::CommandTarget, public QMViewController {
    Q_OBJECT
public:
    explicit QMScrollableController(double margin = 0);

    /// Adds a view whose left edge is this many points to the right of the others' edge.
    void addView(QMScrollableView *view, double place = 0);

    double length() const { return _length; } ///< the range that can be scrolled
    void setLength(double length);
    /// Sets the width of all views. If everything was visible, it stays visible.
    void setViewWidth(double points);

    double leftPos() const override { return _offset; }
    double rightPos() const override { return _offset + _zoom * _width; }
    double viewWidth() const { return _zoom * _width; }
    double display() const { return displayAt(_zoom); } ///< the range that fits between the margins
    bool isSeen(double position) const { return leftPos() <= position && position <= rightPos(); }

    void scrollTo(double position) override { scrollToZoom(position, _zoom); }
    void scrollTo(double left, double right) override;
    void scrollToZoom(double position, double zoom);
    void scrollBy(double points) override { scrollTo(_offset - points * _zoom); }
    void showPosition(int64_t position, double proportion) override;
    void fitToView();

    double zoomLevel() const { return _zoom; }
    void setZoomLevel(double zoom); ///< keeps the position of anchor() in place

    const platform::CommandTable &commands() const override;

    /// Returns what a turn of the wheel should do. Also used by views that scroll in another direction.
    enum class Wheel { Zoom, Along, Across };
    static Wheel meaningOf(const QWheelEvent &event);

Q_SIGNALS:
    void viewChanged(); ///< another part is visible

protected:
    QScrollBar *scroller() const { return _scroller; }

    /// Returns the allowed zoom that is closest to the wanted one.
    virtual double levelFor(double zoom) const;
    /// Returns the position that stays at its place during zooming. With the mouse, that is the one at `x`,
    /// in points from the left.
    virtual double anchor() const { return (leftPos() + rightPos()) / 2; }
    virtual double anchorAt(double x) const { return _offset + x * _zoom; }
    /// Returns whether the wheel zooms without a modifier, too. That is useful if there is nothing to scroll.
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
    std::optional<QPointF> _swipe; ///< the distance of the current gesture, which may become a swipe
    QScrollBar *const _scroller;
};
