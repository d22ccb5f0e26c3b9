#pragma once

#include <QWidget>
#include <cstdint>

/// A view of a stretch of time, or of frequencies: scrolled and zoomed together with others, so that one
/// position is in one column of pixels in all of them.
class QMScrollableView : public QWidget {
    Q_OBJECT
public:
    explicit QMScrollableView(QWidget *parent = nullptr) : QWidget(parent) {}

    double rate() const { return _rate; } ///< positions a second
    void setRate(double rate);
    double zoomLevel() const { return _zoomLevel; } ///< positions a point
    double offset() const { return _offset; }       ///< the position at the left edge
    void setZoomLevel(double zoom) { setZoomLevel(zoom, _offset); }
    void setOffset(double offset) { setZoomLevel(_zoomLevel, offset); }
    void setZoomLevel(double zoom, double offset);

    /// In points from the left edge. Whole pixels of the screen lie on whole multiples of the zoom, so that
    /// what was drawn may be shifted when the view scrolls.
    double posToScreen(double position) const { return (position - _drawnOffset) / _zoomLevel; }
    double screenToPos(double x) const { return _drawnOffset + _zoomLevel * x; }
    /// The left edge of the column of pixels that shows a position: where its line, its flag and its peak
    /// are.
    double columnAt(double position) const;

protected:
    /// After a change of the zoom, the offset or the rate. Repaints.
    virtual void viewChanged() { update(); }

private:
    double _rate = 44100;
    double _zoomLevel = 1;
    double _offset = 0;
    double _drawnOffset = 0; ///< the offset, moved onto a pixel
};
