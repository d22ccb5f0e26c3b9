#include "app/shell/QMVelmoraApplication.h"

#include "app/shell/Catalogue.h"
#include "app/shell/Preferences.h"
#include "framework/services/QMConcreteTaskController.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMTaskView.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <clocale>

using platform::UserDefaults;

QMVelmoraApplication::QMVelmoraApplication(int &argc, char **argv) : QApplication(argc, argv) {
    // QApplication has just taken over the desktop's locale: numbers in files keep their point all the same.
    setlocale(LC_NUMERIC, "C");
    setApplicationName("VelmoraPro");
    setApplicationDisplayName("Velmora Pro");
    QMTaskController::setViewMaker(&QMConcreteTaskController::viewForTask);
    platform::setExceptionHandler(
        [](const QString &reason) { QMErrorPresenter::showMessage(tr("An exception was raised"), reason); });

    importOldPrefs(UserDefaults::standard(), UserDefaults("com.Quillmarsh.VelmoraPro"));
    setupDefaults(UserDefaults::standard());
    installCatalogues();
}

bool QMVelmoraApplication::notify(QObject *receiver, QEvent *event) {
    try {
        return QApplication::notify(receiver, event);
    } catch (...) {
        platform::reportException();
        return false;
    }
}

#include "moc_QMVelmoraApplication.cpp"
