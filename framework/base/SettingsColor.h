#pragma once

#include <QColor>
#include <QVariant>

/// Settings and documents keep a colour as a map of "r", "g", "b" and "a", from 0 to 1, in sRGB.
QVariantMap colorToMap(const QColor &color);
/// Not valid when the value is no colour.
QColor colorFromMap(const QVariant &value);
