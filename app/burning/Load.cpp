#include "app/burning/QMBurningCommands.h"

void loadBurning() { QMSoundDocument::addCommands<QMBurningCommands>(); }
