#pragma once

#include "platform/audio/units/InstalledUnits.h"

#include <QVariantMap>
#include <optional>
#include <vector>

/// An installed effect unit, and how menus, presets and recorded actions name it.
struct QMAudioUnitsHolder : platform::InstalledUnit {
    /// By manufacturer and name, at once. platform::InstalledUnits::Changed tells of others.
    static std::vector<QMAudioUnitsHolder> allHolders();

    /// The unit that stored settings belong to. The identifier decides only for settings that name none.
    static std::optional<QMAudioUnitsHolder> holderFor(const QString &identifier,
                                                       const QVariantMap &settings = {});
    static std::optional<QMAudioUnitsHolder> holderForName(const QString &name, const QString &manufacturer);
    static std::optional<QMAudioUnitsHolder> holderForUri(const QString &uri);

    const QString &manufacturer() const { return maker; }
    /// What it does, in the user's language: "Reverb". Units of one maker go into submenus by it.
    QString kindName() const;

    QString identifier() const;      ///< "Delay-QM-Maker"
    QString prefsIdentifier() const; ///< the key of its presets in the user defaults
};
