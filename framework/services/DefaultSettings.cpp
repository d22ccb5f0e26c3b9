#include "framework/services/DefaultSettings.h"

#include "platform/base/PropertyList.h"
#include "platform/system/UserDefaults.h"

#include <QFile>

static QVariantMap propertyList(const QString &path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return {};
    return platform::readPropertyList(file.readAll()).value_or(QVariant()).toMap();
}

void registerDefaultSettings(platform::UserDefaults &defaults) {
    defaults.registerDefaults(propertyList(":/UserDefaults.plist"));
    defaults.registerDefaults(propertyList(":/LocalizedUserDefaults.plist"));
}
