#pragma once

class QMTrackListView;
class QPainter;
class QSizeF;
class QString;

/// Asks for the printer's settings, and prints the tracks as the window shows them, as large as the paper
/// allows.
void askToPrint(QMTrackListView &tracks, const QString &name);

/// Paints the tracks on a page. Its size is in pixels, and the waveforms are as fine as these.
void paintOnPage(QMTrackListView &tracks, QPainter &painter, const QSizeF &page);
