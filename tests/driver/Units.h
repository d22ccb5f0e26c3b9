#pragma once

class QVariant;

/// Takes the "unit" out of what a line gives to applyAU:, and answers the tag of its entry in the menus.
int takeUnit(QVariant &given);

/// The window of a unit is on its way. Waits for a moment then.
bool waitForUnit();
