#pragma once

#include <QColor>
#include <QVariantMap>
#include <vector>

/// Colours for levels between 0 and 1, blended between points that the user places.
class QMColorPalette {
public:
    struct Point {
        double position;
        QColor color;
    };

    /// From white to black.
    QMColorPalette();
    /// From settings and files: "colorList", whose entries have "color" and "pos". What is no colour is left
    /// out, and without any it is the one above.
    explicit QMColorPalette(const QVariantMap &dictionary);
    QVariantMap dictionary() const;

    const std::vector<Point> &points() const { return _points; } ///< in their order
    QColor colorAtPosition(double position) const;
    std::vector<QRgb> colors(int count = 256) const; ///< evenly from 0 to 1

    // The first and the last point stay where they are.

    int add(double position); ///< answers its index; -1: there is no place for one
    void setColor(int index, const QColor &color) { _points[size_t(index)].color = color; }
    /// Answers where it is now; -1: it came too close to another one, and is gone.
    int move(int index, double position);
    bool canMove(int index) const { return 0 < index && index + 1 < int(_points.size()); }
    void remove(int index) { _points.erase(_points.begin() + index); }

private:
    std::vector<Point> _points;
};
