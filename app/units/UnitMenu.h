#pragma once

#include <QString>
#include <functional>

class QMenu;
struct QMAudioUnitsHolder;

/// Adds an entry for a unit. The title can be used in a menu as it is.
using AddUnit = std::function<void(QMenu &menu, const QString &title, const QMAudioUnitsHolder &unit)>;

/// Returns the hint for an empty list of effects.
QString hintWithoutEffects();

/// Adds the installed units to the end of a menu whenever it opens. If there are several manufacturers, each
/// has a submenu, in which many units are grouped by kind.
void showUnits(QMenu *menu, const AddUnit &add);
