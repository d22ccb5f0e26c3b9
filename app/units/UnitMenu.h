#pragma once

#include <QString>
#include <functional>

class QMenu;
struct QMAudioUnitsHolder;

/// Adds an entry for a unit. The title is ready for a menu.
using AddUnit = std::function<void(QMenu &menu, const QString &title, const QMAudioUnitsHolder &unit)>;

/// What stands where a list of effects is empty.
QString hintWithoutEffects();

/// Has a menu end with the units that are installed when it opens. With more than one manufacturer each has a
/// submenu, and the units of one with many stand in further ones, by what they do.
void showUnits(QMenu *menu, const AddUnit &add);
