#pragma once

#include "framework/controls/ViewLooks.h"
#include "framework/model/QMMarkerList.h"
#include "platform/desktop/Contrast.h"

#include <QRectF>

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

using platform::contrast;
using platform::over;

/// A line across a waveform, however loud that is: with a point of ground on either side.
void paintHaloed(QPainter &painter, const QRectF &line, const QColor &colour, const QColor &ground);
inline QRectF withHalo(const QRectF &line) { return line.adjusted(-1, 0, 1, 0); }

/// A column of a small waveform, in which full scale is as high as the column.
void paintPeak(QPainter &painter, const QMPeak &peak, const QRectF &column, const QColor &colour);

/// The lines of markers in a part of a view: half as strong as what they stand in.
void paintMarkers(QPainter &painter, const QMMarkerList &markers, const QMScrollableView &view,
                  const QRect &exposed);

/// Of what stands for markers: where these crowd, the sound behind them stays to be seen.
float markerOpacity(const QMMarkerList::Markers &markers, const QMScrollableView &view);
