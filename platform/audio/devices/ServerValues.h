#pragma once

#include "platform/audio/devices/ServerObject.h"

#include <QHash>

namespace platform {

/// Values that the server shares among its programs, such as the default devices.
class ServerValues : public ServerObject {
public:
    ServerValues(pw_registry *registry, uint32_t id, const spa_dict *properties,
                 std::function<void()> changed);

    const QString name;
    QString value(const QString &key) const { return _values.value(key); }

private:
    static int property(void *self, uint32_t subject, const char *key, const char *type, const char *value);

    const std::function<void()> _changed;
    QHash<QString, QString> _values;
};

} // namespace platform
