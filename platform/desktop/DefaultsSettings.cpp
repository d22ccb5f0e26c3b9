#include "platform/desktop/DefaultsSettings.h"

namespace platform {

DefaultsSettings::DefaultsSettings(QObject *parent, const UserDefaults &defaults) :
    Settings(parent), _defaults(defaults) {}

QVariant DefaultsSettings::value(const QString &key) const {
    if (!_followed.contains(key)) {
        _followed << key;
        _defaults.observe(const_cast<DefaultsSettings *>(this), key, &DefaultsSettings::follow);
    }
    return _defaults.value(key);
}

void DefaultsSettings::setValue(const QString &key, const QVariant &value) { _defaults.setValue(key, value); }

} // namespace platform
