#pragma once

#include <QColor>
#include <QVariantMap>
#include <vector>

/// A palette of colours for levels between 0 and 1. The user defines points, between which the colours are
/// blended.
class QMColorPalette {
public:
    struct Point {
        double position;
        QColor color;
    };

    /// Creates a palette from white to black.
    QMColorPalette();
    /// Creates a palette from settings or a file: "colorList" has entries with "color" and "pos". Invalid
    /// colours are left out. Without any valid one, the palette goes from white to black.
    explicit QMColorPalette(const QVariantMap &dictionary);
    QVariantMap dictionary() const;

    const std::vector<Point> &points() const { return _points; } ///< sorted by position
    QColor colorAtPosition(double position) const;
    std::vector<QRgb> colors(int count = 256) const; ///< evenly distributed from 0 to 1

    // Editing; the first and the last point can't move:

    int add(double position); ///< returns the point's index, or -1 if there is no room for it
    void setColor(int index, const QColor &color) { _points[size_t(index)].color = color; }
    /// Moves a point and returns its new index. Returns -1 if the point came too close to another one and was
    /// removed.
    int move(int index, double position);
    bool canMove(int index) const { return 0 < index && index + 1 < int(_points.size()); }
    void remove(int index) { _points.erase(_points.begin() + index); }

private:
    std::vector<Point> _points;
};
