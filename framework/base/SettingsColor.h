#pragma once

#include <QColor>
#include <QVariant>

/// Returns a colour in the form of settings and documents: a map of "r", "g", "b" and "a", from 0 to 1, in
/// sRGB.
QVariantMap colorToMap(const QColor &color);
/// Returns an invalid colour if the value isn't such a map.
QColor colorFromMap(const QVariant &value);
