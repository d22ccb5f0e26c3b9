#include "platform/desktop/Settings.h"

#include "platform/base/PropertyList.h"

namespace platform {

void DictionarySettings::setValue(const QString &key, const QVariant &value) {
    if (samePropertyList(value, _values.value(key)))
        return;
    if (value.isValid())
        _values[key] = value;
    else
        _values.remove(key);
    Q_EMIT changed(key);
}

void DictionarySettings::setValues(const QVariantMap &values) {
    if (samePropertyList(values, _values))
        return;
    _values = values;
    Q_EMIT changed({});
}

} // namespace platform

#include "moc_Settings.cpp"
