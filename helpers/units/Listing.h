#pragma once

#include <QVariantMap>

/// The units of this machine that can stand on a track, and a stamp that changes with their files: {"stamp":
/// …, "units": [{"uri", "name", "maker", "kind", "inputs", "outputs"}]}. Without the units where the stamp is
/// still the one that was given.
QVariantMap installedUnits(const QString &stamp);
