#pragma once

#include <QString>

class QPainter;
class QRect;
class QWidget;

/// A place where files are dropped, as it looks in every window: an arrow in a dashed frame, with one or two
/// lines below.
struct DropPlace {
    static constexpr int LeastHeight = 110; ///< points

    QString text, explanation = {};
    bool hasFocus = false;
    bool isHovered = false; ///< with files

    void paint(QPainter &painter, const QWidget &view, const QRect &place) const;
};
