#include "helpers/scheduler/QMVelmoraScheduler.h"

#include "platform/base/Log.h"

#include <QCoreApplication>

/// Starts the editor shortly before each planned recording, and runs as long as there are any:
///
///     velmora-scheduler [TIME-ZONE]
int main(int argc, char **argv) {
    const QCoreApplication application(argc, argv);
    QMVelmoraScheduler scheduler(argc > 1 ? argv[1] : "");
    if (!scheduler.replaceRunning()) {
        qCWarning(platform::logger) << "WakeupHelper: another one doesn't end.";
        return 1;
    }
    return scheduler.reloadAndArmTimer() ? QCoreApplication::exec() : 0;
}
