#pragma once

class QSize;
class QWidget;

// New document windows get the size that the user last gave to one, not counting the overview, and are
// maximized if that one was.

void rememberDocumentSize(const QSize &size);
void rememberDocumentMaximized(bool isMaximized);

/// Places a window that isn't visible yet, slightly below and to the right of the one in front. The
/// overview's height is added to its size.
void placeDocumentWindow(QWidget &window, int overviewHeight);
