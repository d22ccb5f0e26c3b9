/*
 * Holds application-wide state and answers questions that depend on the user defaults: which color
 * belongs to a key, and which volume takes temporary files. It also announces a new current
 * streamer and tells the user about recovered files. The defaults are read at each call, so
 * changes apply without a restart.
 */
#include "framework/services/QMVelmoraController.h"

#include "framework/base/SettingsColor.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/Appearance.h"
#include "platform/events/Notifications.h"
#include "platform/system/UserDefaults.h"
#include "platform/system/Volumes.h"

#include <QDir>

using platform::UserDefaults;
using platform::Volume;

QMVelmoraController &QMVelmoraController::sharedInstance() {
    static QMVelmoraController instance;
    return instance;
}

void QMVelmoraController::setCurrentStreamer(const std::shared_ptr<QMStreamer> &streamer) {
    // Stored before the notification, so that observers already find the new streamer.
    _currentStreamer = streamer;
    platform::Notifications::post("QMVelmoraController-currentStreamer", streamer);
}

QColor QMVelmoraController::colorForKey(const QString &key) {
    const UserDefaults &defaults = UserDefaults::standard();
    // A key without a valid dark color falls back to its normal one, also in dark mode.
    const QColor dark =
        platform::Appearance::shared().isDark() ? colorFromMap(defaults.value(key + "-Dark")) : QColor();
    return dark.isValid() ? dark : colorFromMap(defaults.value(key));
}

/// By which the user defaults name a volume.
static QString identifierOf(const Volume &volume) {
    // Volumes without a UUID are told apart by their path, so such a choice is lost if the volume
    // is mounted elsewhere.
    return volume.uuid.isEmpty() ? "QMFakeUUID:" + volume.path : volume.uuid;
}

static QString largestVolume() {
    const bool onlyLocal = UserDefaults::standard().boolean("QMNoNetworkedVolumes", true);
    QString largest;
    qint64 mostSpace = 0;
    for (const Volume &volume : platform::mountedVolumes()) {
        if (!volume.browsable || (onlyLocal && !volume.local) || !volume.isWritable())
            continue;
        const qint64 space = volume.availableSpace();
        // Compares the available space, not the capacity. With equal space the first volume wins,
        // and if none qualifies or has space left, the result is empty.
        if (space > mostSpace) {
            mostSpace = space;
            largest = volume.path;
        }
    }
    return largest;
}

QString QMVelmoraController::tempFilesVolume() {
    const QString wanted = UserDefaults::standard().string("QMTempFilesVolumeUUID", "default");
    if (wanted == "largest")
        return largestVolume();
    // A chosen volume that isn't mounted now leads to the home folder, as "default" does.
    if (wanted != "default")
        for (const Volume &volume : platform::mountedVolumes())
            if (identifierOf(volume) == wanted)
                return volume.path;
    return QDir::homePath();
}

void QMVelmoraController::crashRecoveryMessage(const QString &folder) {
    const QString inTrash =
        tr("One or several temporary files were recovered and placed into your trash bin. You may be able to "
           "recover some of their content with the 'Import Raw Data' function.");
    const QString inFolder = tr(
        "One or several temporary files were recovered and placed into the folder '%1'. You may be able to "
        "recover some of their content with the 'Import Raw Data' function.");
    // An empty folder means that the files went to the trash.
    QMErrorPresenter::showMessage(tr("Crash recovery"), folder.isEmpty() ? inTrash : inFolder.arg(folder));
}
