#pragma once

#include <QAction>
#include <QStringList>

class QPoint;
class QWidget;

/// Returns the commands of the context menu for a part of a sound window. The list is empty if the part has
/// no menu of its own.
QStringList commandsFor(const QWidget &part);

/// Opens a context menu with the entries that the menu bar has for these commands. An empty command adds a
/// separator. The `added` actions come first.
void openContextMenu(const QStringList &commands, const QPoint &place, const QList<QAction *> &added = {});
