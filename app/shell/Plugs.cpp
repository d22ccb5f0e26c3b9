#include "app/shell/Plugs.h"

#include "app/shell/Bundles.h"

// Features are named, not included: each has its function in its Load.cpp.
#define LOAD(feature)                                                                                        \
    {                                                                                                        \
        void feature();                                                                                      \
        feature();                                                                                           \
    }

/// In the order in which their entries stand in the menus.
void loadPlugs() {
    LOAD(loadFormats)
    LOAD(loadDocument)
    LOAD(loadWindow)
    LOAD(loadMarkers)
    LOAD(loadPreferences)
    LOAD(loadActions)
    LOAD(loadEffects)
    LOAD(loadEqualizers)
    LOAD(loadStereoEffects)
    LOAD(loadTrackActions)
    LOAD(loadUnits)
    LOAD(loadRepair)
    LOAD(loadDenoising)
    LOAD(loadRepairCentre)
    LOAD(loadGenerators)
    LOAD(loadAnalysis)
    LOAD(loadBatch)
    LOAD(loadJoining)
    LOAD(loadRadio)
    LOAD(loadExports)
    LOAD(loadBurning)
    LOAD(loadPrograms)
    LOAD(loadRecording)
    LOAD(loadUpdates)
    LOAD(loadCrashes)
    loadBundles(builtInBundles());
}
