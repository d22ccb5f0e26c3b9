#pragma once

#include "platform/audio/units/InstalledUnits.h"

#include <QString>
#include <optional>
#include <vector>

/// An installed effect unit, and its names in menus, presets and recorded actions.
struct QMAudioUnitsHolder : platform::InstalledUnit {
    /// Returns all units known so far, sorted by manufacturer and name. Returns at once. Later ones are
    /// announced by platform::InstalledUnits::Changed.
    static std::vector<QMAudioUnitsHolder> allHolders();

    static std::optional<QMAudioUnitsHolder> holderForIdentifier(const QString &identifier);
    static std::optional<QMAudioUnitsHolder> holderForName(const QString &name, const QString &manufacturer);
    static std::optional<QMAudioUnitsHolder> holderForUri(const QString &uri);

    const QString &manufacturer() const { return maker; }
    /// Returns the kind of effect in the user's language, such as "Reverb". If a manufacturer has many units,
    /// menus group them by kind.
    QString kindName() const;

    QString identifier() const;      ///< "Delay-QM-Maker"
    QString prefsIdentifier() const; ///< the key under which the user defaults store its presets
};
