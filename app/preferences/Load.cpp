#include "app/preferences/QMPreferenceController.h"
#include "app/shell/QMVelmoraApplication.h"

void loadPreferences() {
    for (const char *command : {"showWindow:", "sortByAlphabet:", "sortByCategory:"})
        QMVelmoraApplication::sharedInstance().delegate(command, &QMPreferenceController::sharedInstance());
}
