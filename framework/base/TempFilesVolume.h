#pragma once

#include <QList>
#include <QString>

namespace platform {
struct Volume;
}

/// Where the user wants temporary files: a path on that volume. Empty when no volume will do. Any thread.
QString tempFilesVolume();

/// Those that the user may choose, and by which the user defaults name one.
QList<platform::Volume> volumesForTempFiles();
QString tempFilesIdentifier(const platform::Volume &volume);
