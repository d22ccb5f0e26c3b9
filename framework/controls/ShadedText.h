#pragma once

#include <QRectF>
#include <QString>

class QPainter;

/// Draws a notice over what is there: white on a dark veil, smaller than asked where it wouldn't fit.
void drawShadedText(QPainter &painter, const QRectF &bounds, const QString &text, double pixels);
