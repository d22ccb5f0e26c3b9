#include "app/preferences/QMPreferenceController.h"
#include "app/radio/QMInternetStreamSource.h"
#include "app/radio/QMStreamsPrefsPanel.h"
#include "framework/inputs/QMSoundSourceFactory.h"

void loadRadio() {
    QMSoundSourceFactory::forStations = std::make_shared<QMSimpleSoundSourceFactory>(
        [] { return std::make_shared<QMInternetStreamSource>(); });
    QMPreferenceController::sharedInstance().addPanel<QMStreamsPrefsPanel>(
        "QMStreamsPrefsPanel", QCoreApplication::translate("QMStreamsPrefsPanel", "Streams"), "streams");
}
