#pragma once

#include <QStringList>

/// Looks in folders for what killed programs have recorded, makes a file of each recording again, moves it to
/// the Trash and tells the user.
void giveBackRecordings(const QStringList &folders);
