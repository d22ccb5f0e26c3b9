#include "app/shell/Plugs.h"

#include "app/shell/Bundles.h"

// Features are named, not included: each defines its function somewhere in its folder.
#define LOAD(feature)                                                                                        \
    {                                                                                                        \
        void feature();                                                                                      \
        feature();                                                                                           \
    }

void loadPlugs() {
    LOAD(loadFormats)
    LOAD(loadRawImport)
    LOAD(loadRawExport)
    LOAD(loadSoundDocuments)
    LOAD(loadSoundWindow)
    LOAD(loadNavigator)
    LOAD(loadMarkerPalette)
    loadBundles(builtInBundles());
}
