#pragma once

#include <QVariantMap>

class QMGenericModalController;

/// Removes "unit" from the values for applyAU:, and returns the tag of the unit's menu entry.
int takeUnit(QVariant &given);

/// Fills the window of a rack with {"effects": [URI or {"unit": URI, "SYMBOL": VALUE}]}. Returns false if the
/// form isn't a rack.
bool fillRack(QMGenericModalController &form, const QVariantMap &given);

/// Returns true if the window of a unit is about to open, after waiting for a moment.
bool waitForUnit();
