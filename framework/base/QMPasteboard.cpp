/*
 * Keeps one map behind a mutex that isn't recursive, so hasObjectForKey leaves the locking to
 * sharedObjects. That returns a copy, which callers can use without the lock.
 */
#include "framework/base/QMPasteboard.h"

QMPasteboard &QMPasteboard::sharedInstance() {
    static QMPasteboard instance;
    return instance;
}

QVariantMap QMPasteboard::sharedObjects() const {
    const std::lock_guard lock(_mutex);
    return _objects;
}

bool QMPasteboard::hasObjectForKey(const QString &key) const { return sharedObjects().contains(key); }

void QMPasteboard::addObjects(const QVariantMap &objects) {
    const std::lock_guard lock(_mutex);
    _objects.insert(objects);
}

void QMPasteboard::clear() {
    const std::lock_guard lock(_mutex);
    _objects.clear();
}
