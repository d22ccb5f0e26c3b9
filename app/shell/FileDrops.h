#pragma once

#include <QList>
#include <QStringList>

class QUrl;
class QWidget;

/// Files that are dropped on the window open as documents, wherever no view of it takes them itself.
void openDroppedFiles(QWidget *window);

/// The paths of those that lie on this machine.
QStringList localFiles(const QList<QUrl> &urls);
