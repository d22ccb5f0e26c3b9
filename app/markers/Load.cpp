#include "app/document/QMSoundDocument.h"
#include "app/markers/QMMarkerCommands.h"
#include "app/markers/QMMarkerController.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/base/FourChars.h"

void loadMarkers() {
    QMSoundDocument::addCommands<QMMarkerCommands>();
    static auto *palette = new QMMarkerController; // exists as long as the program runs
    QMVelmoraController::sharedInstance().createMenuItem(
        platform::fourChars("tool"), QMMarkerController::tr("Markers"), "togglePalette:", palette);
}
