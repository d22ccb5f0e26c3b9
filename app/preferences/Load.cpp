#include "app/preferences/QMAdvancedPrefsPanel.h"
#include "app/preferences/QMColorPrefsPanel.h"
#include "app/preferences/QMGeneralPrefsPanel.h"
#include "app/preferences/QMPreferenceController.h"
#include "app/preferences/QMSoundPrefsPanel.h"
#include "app/preferences/QMTempFilesPrefsPanel.h"
#include "app/preferences/QMUnitsPrefsPanel.h"
#include "app/shell/QMVelmoraApplication.h"

static QString tr(const char *text) { return QCoreApplication::translate("QMPreferenceController", text); }

void loadPreferences() {
    QMPreferenceController &preferences = QMPreferenceController::sharedInstance();
    preferences.addPanel<QMGeneralPrefsPanel>("QMAGeneralPrefsPanel", tr("General"), "general");
    preferences.addPanel<QMSoundPrefsPanel>("QMBSoundPrefsPanel", tr("Sound"), "sound");
    preferences.addPanel<QMColorPrefsPanel>("QMColorPrefsPanel", tr("Colors"), "colors");
    preferences.addPanel<QMTempFilesPrefsPanel>("QMTempFilesPrefPane", tr("Temp Files"), "temp-files");
    preferences.addPanel<QMUnitsPrefsPanel>("QMUnitsPrefsPanel", tr("Units"), "units");
    preferences.addPanel<QMAdvancedPrefsPanel>("QMZAdvancedPrefsPanel", tr("Advanced"), "advanced");
    for (const char *command : {"showWindow:", "sortByAlphabet:", "sortByCategory:"})
        QMVelmoraApplication::sharedInstance().delegate(command, &preferences);
}
