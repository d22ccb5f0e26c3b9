#pragma once

#include "helpers/units/Description.h"

#include <QByteArray>
#include <QVariantMap>

// The data of a unit in documents: the values of its parameters, and its additional state as LV2 text.

/// Returns the state of a running unit, or an empty array if it has none.
QByteArray stateOf(const Description &description, LilvInstance *unit, const LV2_Feature *const *features);
/// Restores the state of a running unit. Does nothing if the state can't be read.
void restoreState(const Description &description, LilvInstance *unit, const LV2_Feature *const *features,
                  const QByteArray &state);

QVariantMap settingsWith(const Description &description, const QVariantMap &values, const QByteArray &state);
/// Returns the presets that come with a unit, each as {"name": …, "value": settings}.
QVariantList presetsOf(const Description &description);
