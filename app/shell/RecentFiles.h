#pragma once

#include <QStringList>

class QMenu;

/// Returns the files that were opened or saved lately, the latest one first.
QStringList recentFiles();
/// Returns names for these files, in the same order. Files with the same name are shown with their folders.
QStringList recentTitles();
void noteRecentFile(const QString &path);
void forgetRecentFiles();

/// Returns the folder in which the user last opened or saved a file, or else the music folder, or the home
/// folder.
QString recentFolder();

/// Shows the recent files at the top of a menu, and keeps them up to date. Each entry sends
/// "openRecentDocument:" with its index in the list as its tag.
void showRecentFilesIn(QMenu *menu);
