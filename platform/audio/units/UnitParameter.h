#pragma once

#include <QVariantMap>
#include <vector>

namespace platform {

/// What an effect unit lets the user set, or shows.
struct UnitParameter {
    enum class Kind {
        Number,
        Switch,  ///< 0 or 1
        Trigger, ///< does something when it becomes 1, and goes back to 0 by itself
        Choice,  ///< one of the choices, and nothing between them
        Output,  ///< a meter: only the unit changes it
        File,    ///< a path, no number
    };
    struct Choice {
        double value;
        QString name;
    };

    Kind kind = Kind::Number;
    QString symbol; ///< what the unit calls it; stays the same in all editions
    QString name;
    QString group; ///< parameters with the same belong together; empty: none
    QString unit;  ///< stands behind a number: "dB"
    double lowest = 0, highest = 1, standard = 0;
    bool isLogarithmic = false;
    bool isWhole = false;
    int steps = 0;               ///< from the lowest to the highest value; 0: it can have any
    std::vector<Choice> choices; ///< numbers may have some, too: values with a name
    QString help;                ///< may be empty
    bool isHidden = false;       ///< nothing for a view to show, such as the switch for bypassing

    /// For the way between two processes.
    QVariantMap toMap() const;
    static UnitParameter fromMap(const QVariantMap &map);
};

} // namespace platform
