#pragma once

#include <QString>
#include <vector>

namespace platform {

/// An installed effect unit that can be used on a track, as its description has it.
struct InstalledUnit {
    QString uri; ///< unique among all units
    QString name;
    QString maker;               ///< may be empty
    QString kind;                ///< the class of the unit, such as "ReverbPlugin"; empty if it has none
    int inputs = 0, outputs = 0; ///< audio channels, each 1 or 2

    bool operator==(const InstalledUnit &) const = default;
};

/// Lists the installed effect units, without running any of their code.
class InstalledUnits {
public:
    /// Posted, without an object, when the list of units is complete or has changed.
    static constexpr const char *Changed = "InstalledUnits-Changed";

    /// Returns the units, sorted by maker and name. The first call takes the list from a cache and checks in
    /// the background whether it is still true. Thread-safe.
    static std::vector<InstalledUnit> all();
    /// Returns the same list, but waits for that check: for callers that can't follow Changed.
    static std::vector<InstalledUnit> allWaiting();
    /// Returns true when the check is done, so that a unit missing from all() isn't installed.
    static bool areKnown();
};

} // namespace platform
