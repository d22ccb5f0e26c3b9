/*
 * Turns a user default into a path: that of the largest volume, of the volume with the stored
 * identifier, or else of the home directory. To find the largest, it asks all candidates before it
 * waits for an answer, so that the delays of slow volumes overlap instead of adding up.
 */
#include "framework/base/TempFilesVolume.h"

#include "platform/system/UserDefaults.h"
#include "platform/system/Volumes.h"

#include <QDir>
#include <chrono>
#include <vector>

using platform::UserDefaults;
using platform::Volume;

static constexpr auto LongestWait = std::chrono::seconds(1);

QString tempFilesIdentifier(const Volume &volume) {
    return volume.uuid.isEmpty() ? "QMFakeUUID:" + volume.path : volume.uuid;
}

QList<Volume> volumesForTempFiles() {
    const bool onlyLocal = UserDefaults::standard().boolean("QMNoNetworkedVolumes");
    QList<Volume> volumes = platform::mountedVolumes();
    volumes.removeIf(
        [onlyLocal](const Volume &volume) { return !volume.browsable || (onlyLocal && !volume.local); });
    return volumes;
}

/// Returns the largest volume among those that answer in time. One that didn't answer isn't waited for again.
static QString largestVolume() {
    std::vector<std::pair<QString, platform::VolumeAnswer>> answers;
    for (const Volume &volume : volumesForTempFiles())
        answers.emplace_back(volume.path, platform::askVolume(volume));
    QString largest;
    qint64 mostSpace = 0;
    for (const auto &[path, answer] : answers) {
        // The time counts from the question: if the first volume took 0.7 seconds, one asked at
        // the same moment has 0.3 left.
        if (answer.state.wait_until(answer.askedAt + LongestWait) != std::future_status::ready)
            continue;
        const platform::VolumeState &state = answer.state.get();
        // Because mostSpace starts at 0, a full volume is never chosen, and the path stays empty
        // if no other is writable.
        if (state.isWritable && state.availableSpace > mostSpace) {
            mostSpace = state.availableSpace;
            largest = path;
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
            if (tempFilesIdentifier(volume) == wanted)
                return volume.path;
    return QDir::homePath();
}
