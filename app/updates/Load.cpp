#include "app/preferences/QMPreferenceController.h"
#include "app/shell/QMVelmoraApplication.h"
#include "app/updates/QMManualManager.h"
#include "app/updates/QMUpdater.h"
#include "app/updates/QMUpdatesPrefsPanel.h"
#include "platform/desktop/Binder.h"

void loadUpdates() {
    auto &application = QMVelmoraApplication::sharedInstance();
    application.delegate("checkForUpdates:", &QMUpdater::sharedInstance());
    application.delegate("showHelp:", &QMManualManager::sharedInstance());
    QObject::connect(&application, &QMVelmoraApplication::started, &application,
                     [] { QMUpdater::sharedInstance().performPeriodicCheck(); });

    platform::addConverter("QMLastCheckDate",
                           {.shown = [](const QVariant &date) -> QVariant {
                                return date.toString().isEmpty() ? QMUpdatesPrefsPanel::tr("Never") : date;
                            },
                            .entered = {}});
    QMPreferenceController::sharedInstance().addPanel<QMUpdatesPrefsPanel>(
        "QMUpdatesPrefsPanel", QMUpdatesPrefsPanel::tr("Updates"), "updates");
}
