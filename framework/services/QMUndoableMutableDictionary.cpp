/*
 * Stores values by key, and turns a change into an undo step and a notification. Undoing calls
 * setValue() with the old value, which registers the opposite step, so redo works the same way.
 */
#include "framework/services/QMUndoableMutableDictionary.h"

#include "framework/services/QMUndoManager.h"
#include "platform/base/PropertyList.h"

QMUndoableMutableDictionary::QMUndoableMutableDictionary(const QVariantMap &objects,
                                                         const QMap<QString, QString> &objectsToWatch) :
    _objectsToWatch(objectsToWatch), _objects(objects) {}

QVariantMap QMUndoableMutableDictionary::objects() const {
    const std::lock_guard lock(_mutex);
    return _objects;
}

QVariant QMUndoableMutableDictionary::value(const QString &key) const {
    const std::lock_guard lock(_mutex);
    return _objects.value(key);
}

void QMUndoableMutableDictionary::setValue(const QString &key, const QVariant &value) {
    const QVariant old = this->value(key);
    // Setting an equal value leaves no undo step and no notification.
    if (platform::samePropertyList(old, value))
        return;
    // For a new key, the old value is invalid, so undoing removes the key again.
    registerUndo(key, old);
    {
        const std::lock_guard lock(_mutex);
        if (value.isValid())
            _objects.insert(key, value);
        else
            _objects.remove(key);
    }
    // Posted without the lock, because an observer may call value(), which takes it.
    platform::Notifications::post((value.isValid() ? Change : Remove) + key, shared_from_this());
}

void QMUndoableMutableDictionary::registerUndo(const QString &key, const QVariant &oldValue) {
    // The undo steps own this dictionary, so a strong pointer back to the manager would form a
    // cycle.
    const std::shared_ptr<QMUndoManager> manager = _manager.lock();
    if (!manager || !_objectsToWatch.contains(key))
        return;
    manager->add([self = shared_from_this(), key, oldValue] { self->setValue(key, oldValue); });
    manager->setName(_objectsToWatch[key]);
}

void QMUndoableMutableDictionary::replaceEntriesFromDictionary(const QVariantMap &objects) {
    // Goes through a copy of the keys, since setValue() removes entries meanwhile.
    for (const QString &key : this->objects().keys())
        if (!objects.contains(key))
            setValue(key, {});
    for (auto entry = objects.begin(); entry != objects.end(); ++entry)
        setValue(entry.key(), entry.value());
}
