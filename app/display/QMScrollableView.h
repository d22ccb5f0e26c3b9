#pragma once

#include <QWidget>
#include <cstdint>

/// A view of a range of time or of frequencies. It scrolls and zooms together with others, so that a position
/// is in the same column of pixels in all of them.
class QMScrollableView : public QWidget {
    Q_OBJECT
public:
    explicit QMScrollableView(QWidget *parent = nullptr) : QWidget(parent) {}

    double rate() const { return _rate; } ///< positions per second
    void setRate(double rate);
    double zoomLevel() const { return _zoomLevel; } ///< positions per point
    double offset() const { return _offset; }       ///< the position at the left edge
    void setZoomLevel(double zoom) { setZoomLevel(zoom, _offset); }
    void setOffset(double offset) { setZoomLevel(_zoomLevel, offset); }
    void setZoomLevel(double zoom, double offset);

    /// Returns the place of a position, in points from the left edge. Columns of pixels begin at multiples of
    /// the zoom, so that a picture that is already drawn can be moved when the view scrolls.
    double posToScreen(double position) const { return (position - _drawnOffset) / _zoomLevel; }
    double screenToPos(double x) const { return _drawnOffset + _zoomLevel * x; }
    /// Returns the left edge of the column of pixels that shows a position. Its line, its flag and its peak
    /// are drawn there.
    double columnAt(double position) const;

protected:
    /// Called when the zoom, the offset or the rate has changed. Repaints the view.
    virtual void viewChanged() { update(); }

private:
    double _rate = 44100;
    double _zoomLevel = 1;
    double _offset = 0;
    double _drawnOffset = 0; ///< the offset, rounded to a whole pixel
};
