#pragma once

#include <QVariantMap>

class QMGenericModalController;

/// Takes the "unit" out of what a line gives to applyAU:, and answers the tag of its entry in the menus.
int takeUnit(QVariant &given);

/// Fills the window of a rack with {"effects": [URI or {"unit": URI, "SYMBOL": VALUE}]}. No: this is none.
bool fillRack(QMGenericModalController &form, const QVariantMap &given);

/// The window of a unit is on its way. Waits for a moment then.
bool waitForUnit();
