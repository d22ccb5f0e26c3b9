#pragma once

#include <QVariantMap>

/// Returns the changes that turn one dictionary into another: the keys that differ, with their new values. A
/// key that has been removed has an invalid value.
QVariantMap changesBetween(const QVariantMap &before, const QVariantMap &after);
QVariantMap withChanges(QVariantMap dictionary, const QVariantMap &changes);
