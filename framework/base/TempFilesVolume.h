#pragma once

#include <QList>
#include <QString>

namespace platform {
struct Volume;
}

/// Returns a path on the volume that the user chose for temporary files, or an empty text if no volume is
/// suitable. Thread-safe.
QString tempFilesVolume();

/// Return the volumes that the user may choose, and the identifier of a volume in the user defaults.
QList<platform::Volume> volumesForTempFiles();
QString tempFilesIdentifier(const platform::Volume &volume);
