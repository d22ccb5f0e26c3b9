#include "framework/effects/QMLevelSettings.h"

#include <cmath>

static double shown(const QVariant &level, const QVariant &unit) {
    return unit.toInt() ? level.toDouble() * 100 : 20 * std::log10(level.toDouble());
}

QVariant QMLevelSettings::value(const QString &key) const {
    return key == "floatValue" ? shown(value("level"), value("unit")) : DictionarySettings::value(key);
}

QString QMLevelSettings::text(const QVariantMap &settings) {
    const QVariant unit = settings["unit"];
    return QString::number(shown(settings["level"], unit), 'f', 1) + (unit.toInt() ? " %" : " dB");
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
