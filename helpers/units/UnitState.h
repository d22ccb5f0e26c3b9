#pragma once

#include "helpers/units/Description.h"

#include <QByteArray>
#include <QVariantMap>

// What documents keep of a unit: the values of its parameters, and beside them its state, which is what else
// it wants to have kept, as text in the words of LV2.

/// Returns the state that a running unit is in; empty if it has none.
QByteArray stateOf(const Description &description, LilvInstance *unit, const LV2_Feature *const *features);
/// Puts a running unit into a state. What can't be read changes nothing.
void restoreState(const Description &description, LilvInstance *unit, const LV2_Feature *const *features,
                  const QByteArray &state);

QVariantMap settingsWith(const Description &description, const QVariantMap &values, const QByteArray &state);
/// Returns the presets that come with a unit, each as {"name": …, "value": settings}.
QVariantList presetsOf(const Description &description);
