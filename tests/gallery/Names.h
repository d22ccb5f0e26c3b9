#pragma once

#include <QStringList>

class QWidget;

/// What can have the focus in a window, but has neither a name nor a label that a screen reader could tell.
QStringList namelessIn(QWidget &window);
