#pragma once

#include <QString>
#include <vector>

namespace platform {

/// An effect unit of this machine that can stand on a track, as its description has it.
struct InstalledUnit {
    QString uri; ///< no other unit has it
    QString name;
    QString maker;               ///< may be empty
    QString kind;                ///< "ReverbPlugin"; empty: it has no class
    int inputs = 0, outputs = 0; ///< of sound, each 1 or 2

    bool operator==(const InstalledUnit &) const = default;
};

/// Which units there are. No code of a unit runs for that.
class InstalledUnits {
public:
    /// Posted, without an object, when units have come or gone.
    static constexpr const char *Changed = "InstalledUnits-Changed";

    /// By maker and name. The first call takes the list from a cache, and looks in the background whether it
    /// still holds. Any thread may ask.
    static std::vector<InstalledUnit> all();
    /// The same after that look: for those who can't come back later.
    static std::vector<InstalledUnit> allWaiting();
};

} // namespace platform
