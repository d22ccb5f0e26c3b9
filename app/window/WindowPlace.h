#pragma once

class QSize;
class QWidget;

// New document windows are as large as the user last made one, without its overview, or maximized as it was.

void rememberDocumentSize(const QSize &size);
void rememberDocumentMaximized(bool isMaximized);

/// Places a window that isn't visible yet, a little below and beside the one in front. It is higher by its
/// overview.
void placeDocumentWindow(QWidget &window, int overviewHeight);
