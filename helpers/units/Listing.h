#pragma once

#include <QVariantMap>

/// Returns the installed units that can be used on a track, and a stamp that changes with their files:
/// {"stamp": …, "units": [{"uri", "name", "maker", "kind", "inputs", "outputs"}]}. If the stamp is the same
/// as the one given, "units" is missing.
QVariantMap installedUnits(const QString &stamp);
