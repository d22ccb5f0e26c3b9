#pragma once

#include "framework/controls/ViewLooks.h"
#include "framework/model/QMMarkerList.h"
#include "platform/desktop/Contrast.h"

#include <QRectF>

class QMScrollableView;
class QPainter;
class QWidget;
struct QMPeak;

// Drawing that is common to the views around waveforms.

/// Draws a line of text in which all digits have the same width, whatever the font, so that a running time
/// doesn't jitter. The baseline begins at the given point. Returns the text's width. With null as the
/// painter, it only measures.
double drawEvenly(QPainter *painter, const QFont &font, const QPointF &baseline, const QString &text);

/// Draws such a text in a rectangle: vertically centred, and at the left edge or in the middle.
void drawEvenly(QPainter &painter, const QRect &place, Qt::Alignment alignment, const QString &text);

/// Returns a volume factor as text in decibels.
QString gainText(double gain);

using platform::contrast;
using platform::over;

/// Draws a line across a waveform. One point of ground colour on either side keeps it visible, however loud
/// the sound is.
void paintHaloed(QPainter &painter, const QRectF &line, const QColor &colour, const QColor &ground);
inline QRectF withHalo(const QRectF &line) { return line.adjusted(-1, 0, 1, 0); }

/// Draws a column of a small waveform. Full scale fills the height of the column.
void paintPeak(QPainter &painter, const QMPeak &peak, const QRectF &column, const QColor &colour);

/// Draws the lines of markers in the exposed part of a view, with half of the strength that the markers
/// themselves have.
void paintMarkers(QPainter &painter, const QMMarkerList &markers, const QMScrollableView &view,
                  const QRect &exposed);

/// Returns the opacity for drawing markers. It is low where markers are crowded, so that the sound behind
/// them stays visible.
float markerOpacity(const QMMarkerList::Markers &markers, const QMScrollableView &view);
