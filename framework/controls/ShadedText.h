#pragma once

#include <QRectF>
#include <QString>

class QPainter;

/// Draws a message over existing content: white on a translucent dark background, and smaller than asked for
/// if it wouldn't fit.
void drawShadedText(QPainter &painter, const QRectF &bounds, const QString &text, double pixels);
