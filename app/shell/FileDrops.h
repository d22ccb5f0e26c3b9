#pragma once

#include <QList>
#include <QStringList>

class QUrl;
class QWidget;

/// Makes a window open the files that are dropped on it, except where one of its views accepts them itself.
void openDroppedFiles(QWidget *window);

/// Returns the paths of the URLs that are local files.
QStringList localFiles(const QList<QUrl> &urls);
