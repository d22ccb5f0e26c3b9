#pragma once

#include <QString>

class QPainter;
class QRect;
class QWidget;

/// Draws the place for dropping files that windows have: an arrow in a dashed frame, with one or two lines of
/// text below.
struct DropPlace {
    static constexpr int LeastHeight = 110; ///< in points

    QString text, explanation = {};
    bool hasFocus = false;
    bool isHovered = false; ///< whether files are being dragged over it

    void paint(QPainter &painter, const QWidget &view, const QRect &place) const;
};
