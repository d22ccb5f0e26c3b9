#pragma once

#include <QMap>
#include <QVariantMap>
#include <memory>
#include <mutex>

class QMUndoManager;

/// Settings and metadata of a track. Changes of some keys can be undone; each change is announced by a notice
/// of this object, "change <key>" or "remove <key>". Any thread reads, the main thread changes.
class QMUndoableMutableDictionary : public std::enable_shared_from_this<QMUndoableMutableDictionary> {
public:
    /// The second lists the keys that can be undone, with what the undo menu calls their change.
    QMUndoableMutableDictionary(const QVariantMap &objects, const QMap<QString, QString> &objectsToWatch);

    QVariantMap objects() const;
    QVariant value(const QString &key) const;

    /// A value that is not valid removes the key.
    void setValue(const QString &key, const QVariant &value);
    void replaceEntriesFromDictionary(const QVariantMap &objects);

    /// Without one nothing can be undone.
    void setManager(const std::weak_ptr<QMUndoManager> &manager) { _manager = manager; }

private:
    void registerUndo(const QString &key, const QVariant &oldValue);

    const QMap<QString, QString> _objectsToWatch;
    std::weak_ptr<QMUndoManager> _manager;
    mutable std::mutex _mutex; ///< guards the objects
    QVariantMap _objects;
};
