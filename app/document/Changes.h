#pragma once

#include <QVariantMap>

/// What turns one dictionary into another: the keys that differ, with their new values, or with one that is
/// not valid where the key goes.
QVariantMap changesBetween(const QVariantMap &before, const QVariantMap &after);
QVariantMap withChanges(QVariantMap dictionary, const QVariantMap &changes);
