#include "app/shell/Plugs.h"

#include "app/shell/Bundles.h"

// Features are declared here instead of including their headers. Each has a function in its Load.cpp.
#define LOAD(feature)                                                                                        \
    {                                                                                                        \
        void feature();                                                                                      \
        feature();                                                                                           \
    }

/// Loads the features in the order in which their entries appear in the menus.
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
