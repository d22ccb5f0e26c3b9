#include "framework/dialogs/QMLevelSettings.h"

#include <cmath>

QVariant QMLevelSettings::value(const QString &key) const {
    if (key != "floatValue")
        return DictionarySettings::value(key);
    const double level = value("level").toDouble();
    return value("unit").toInt() ? level * 100 : 20 * std::log10(level);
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
