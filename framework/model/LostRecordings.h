#pragma once

#include <QStringList>
#include <functional>

/// Searches folders for recordings that killed programs have left unsaved. Joins the parts of each one to a
/// file, moves it to the Trash and tells the user, who can open it from there. The name of the file begins
/// with the title from its tag.
void giveBackRecordings(const QStringList &folders, const std::function<void(const QString &path)> &open,
                        const std::function<QString(const QByteArray &tag)> &titleOf);
