#pragma once

#include <QAction>
#include <QStringList>

class QPoint;
class QWidget;

/// The commands that fit a part of a sound window. None: it has no menu of its own.
QStringList commandsFor(const QWidget &part);

/// Opens a menu with entries of the menu bar for these commands; an empty one stands for a line. What is
/// added comes first.
void openContextMenu(const QStringList &commands, const QPoint &place, const QList<QAction *> &added = {});
