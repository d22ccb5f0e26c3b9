#include "app/exports/QMExportCommands.h"

void loadExports() { QMSoundDocument::addCommands<QMExportCommands>(); }
