#include "framework/base/TempFilesVolume.h"

#include "platform/system/UserDefaults.h"
#include "platform/system/Volumes.h"

#include <QDir>

using platform::UserDefaults;
using platform::Volume;

/// By which the user defaults name a volume.
static QString identifierOf(const Volume &volume) {
    return volume.uuid.isEmpty() ? "QMFakeUUID:" + volume.path : volume.uuid;
}

static QString largestVolume() {
    const bool onlyLocal = UserDefaults::standard().boolean("QMNoNetworkedVolumes");
    QString largest;
    int64_t mostSpace = 0;
    for (const Volume &volume : platform::mountedVolumes()) {
        if (!volume.browsable || (onlyLocal && !volume.local) || !volume.isWritable())
            continue;
        const int64_t space = volume.availableSpace();
        if (space > mostSpace) {
            mostSpace = space;
            largest = volume.path;
        }
    }
    return largest;
}

QString tempFilesVolume() {
    const QString wanted = UserDefaults::standard().string("QMTempFilesVolumeUUID");
    if (wanted == "largest")
        return largestVolume();
    if (wanted != "default")
        for (const Volume &volume : platform::mountedVolumes())
            if (identifierOf(volume) == wanted)
                return volume.path;
    return QDir::homePath();
}
