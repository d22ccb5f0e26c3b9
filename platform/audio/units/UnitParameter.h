#pragma once

#include <QVariantMap>
#include <vector>

namespace platform {

/// A value that the user can set in an effect unit, or that the unit displays.
struct UnitParameter {
    enum class Kind {
        Number,
        Switch,  ///< 0 or 1
        Trigger, ///< acts when it becomes 1, and returns to 0 by itself
        Choice,  ///< exactly one of the choices
        Output,  ///< a meter: only the unit changes it
        File,    ///< a path, no number
    };
    struct Choice {
        double value;
        QString name;
    };

    Kind kind = Kind::Number;
    QString symbol; ///< the unit's identifier for it, the same in all versions of the unit
    QString name;
    QString group; ///< parameters with the same group belong together; empty if it is in none
    QString unit;  ///< shown behind the number, such as "dB"
    double lowest = 0, highest = 1, standard = 0;
    bool isLogarithmic = false;
    bool isWhole = false;
    /// The number of equal steps from the lowest to the highest value; 0 if any value is possible.
    int steps = 0;
    std::vector<Choice> choices; ///< values with names; a Number may have some, too
    QString help;                ///< may be empty
    bool isHidden = false;       ///< not for views, such as the switch for bypassing

    /// Both convert a parameter for messages between processes.
    QVariantMap toMap() const;
    static UnitParameter fromMap(const QVariantMap &map);
};

} // namespace platform
