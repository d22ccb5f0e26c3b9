#pragma once

class QMTrackListView;
class QPainter;
class QSizeF;
class QString;

/// Asks how to print, and prints tracks as they are seen, as large as the paper allows.
void askToPrint(QMTrackListView &tracks, const QString &name);

/// Paints them on a page of that many pixels, as fine as these are.
void paintOnPage(QMTrackListView &tracks, QPainter &painter, const QSizeF &page);
