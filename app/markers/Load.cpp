#include "app/document/QMSoundDocument.h"
#include "app/markers/QMMarkerCommands.h"
#include "app/markers/QMMarkerController.h"

void loadMarkers() {
    QMSoundDocument::addCommands<QMMarkerCommands>();
    static auto *palette = new QMMarkerController; // exists as long as the program runs
    palette->addToMenu();
}
