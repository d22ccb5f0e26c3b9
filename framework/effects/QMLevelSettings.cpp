#include "framework/effects/QMLevelSettings.h"

#include "platform/base/Numbers.h"

#include <cmath>

static double shown(const QVariant &level, const QVariant &unit) {
    return unit.toInt() ? level.toDouble() * 100 : 20 * std::log10(level.toDouble());
}

QVariant QMLevelSettings::value(const QString &key) const {
    return key == "floatValue" ? shown(value("level"), value("unit")) : DictionarySettings::value(key);
}

/// Writes a second decimal only if it isn't 0.
QString QMLevelSettings::text(const QVariantMap &settings) {
    const QVariant unit = settings["unit"];
    const double level = shown(settings["level"], unit);
    const int decimals = std::abs(std::remainder(level, 0.1)) < 0.005 ? 1 : 2;
    return platform::shownNumber(level, decimals) + (unit.toInt() ? " %" : " dB");
}

void QMLevelSettings::setValue(const QString &key, const QVariant &value) {
    if (key == "floatValue") {
        const double shown = value.toDouble();
        return setValue("level", this->value("unit").toInt() ? shown / 100 : std::pow(10, shown / 20));
    }
    DictionarySettings::setValue(key, value);
    if (key == "level" || key == "unit")
        Q_EMIT changed("floatValue");
}
