#include "app/crashes/QMCrashReporterController.h"
#include "app/shell/QMVelmoraApplication.h"
#include "platform/system/UserDefaults.h"

/// Offers to report a crash. Without a server, it does nothing, and the logs stay.
static void offerReport() {
    if (platform::UserDefaults::standard().string("QMCrashReportURL").isEmpty())
        return;
    const QString application = QCoreApplication::applicationName();
    if (const QString log = getCrashReportFor(application); !log.isEmpty())
        QMCrashReporterController::prepareReport(application, log);
}

void loadCrashes() {
    auto &application = QMVelmoraApplication::sharedInstance();
    QObject::connect(&application, &QMVelmoraApplication::started, &application, &offerReport);
}
