#pragma once

#include "framework/controls/ViewLooks.h"
#include "framework/model/QMMarkerList.h"

class QMScrollableView;
class QPainter;
class QWidget;
struct QMPeak;

// What the views around the waveforms have in common.

/// A line of text with digits of one width, whatever the font has, so that a time that runs stands still. It
/// begins at the baseline's left end. Answers its width; null: doesn't draw.
double drawEvenly(QPainter *painter, const QFont &font, const QPointF &baseline, const QString &text);

/// The same half way up in a place, at its left edge or in its middle.
void drawEvenly(QPainter &painter, const QRect &place, Qt::Alignment alignment, const QString &text);

/// A factor of the volume, in decibels.
QString gainText(double gain);

/// A colour with another, which may be translucent, over it.
QRgb over(QRgb under, const QColor &colour, double strength = 1);

/// A column of a small waveform, in which full scale is as high as the column.
void paintPeak(QPainter &painter, const QMPeak &peak, const QRectF &column, const QColor &colour);

/// Of the lines that stand for markers: where these crowd, the sound behind them stays to be seen.
float markerOpacity(const QMMarkerList::Markers &markers, const QMScrollableView &view);
