#include "platform/audio/units/InstalledUnits.h"

namespace platform {

std::vector<InstalledUnit> InstalledUnits::all() { return {}; }

std::vector<InstalledUnit> InstalledUnits::allWaiting() { return all(); }

} // namespace platform
