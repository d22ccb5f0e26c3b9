/*
 * Converts colours to maps and back; red, green and blue must be present for a map to count as a
 * colour.
 */
#include "framework/base/SettingsColor.h"

#include <algorithm>

QVariantMap colorToMap(const QColor &color) {
    return {{"r", color.redF()}, {"g", color.greenF()}, {"b", color.blueF()}, {"a", color.alphaF()}};
}

QColor colorFromMap(const QVariant &value) {
    const QVariantMap map = value.toMap();
    if (!map.contains("r") || !map.contains("g") || !map.contains("b"))
        return {};
    const auto component = [&map](const char *key) {
        // Without "a", the colour is opaque; a component of 1.5 becomes 1.
        return float(std::clamp(map.value(key, 1.0).toDouble(), 0.0, 1.0));
    };
    return QColor::fromRgbF(component("r"), component("g"), component("b"), component("a"));
}
