#pragma once

#include <QStringList>

class QMenu;

/// Files that were opened or saved lately, the last one first.
QStringList recentFiles();
/// What to call them, in the same order: where names are the same, with their folders.
QStringList recentTitles();
void noteRecentFile(const QString &path);
void forgetRecentFiles();

/// Where the user opened or saved a file last, or else the folder for music, or the user's own.
QString recentFolder();

/// Keeps their names in a menu, in front of what it holds already: each asks for "openRecentDocument:" with
/// its place in the list.
void showRecentFilesIn(QMenu *menu);
