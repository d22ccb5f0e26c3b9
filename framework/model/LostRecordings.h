#pragma once

#include <QStringList>
#include <functional>

/// Looks in folders for what killed programs have recorded and nobody has saved, makes a file of each
/// recording again, moves it to the Trash and tells the user, who can have it opened from there. Its name
/// begins with the title that its tag has.
void giveBackRecordings(const QStringList &folders, const std::function<void(const QString &path)> &open,
                        const std::function<QString(const QByteArray &tag)> &titleOf);
