#pragma once

#include "platform/events/Notifications.h"

#include <QMap>
#include <QVariantMap>
#include <memory>
#include <mutex>

class QMUndoManager;

/// The settings and metadata of a track. Changes of some keys can be undone. Any thread may read; changes are
/// made on the main thread.
class QMUndoableMutableDictionary : public std::enable_shared_from_this<QMUndoableMutableDictionary> {
public:
    /// ObjectsToWatch contains the keys whose changes can be undone, with the names of these changes in the
    /// undo menu.
    QMUndoableMutableDictionary(const QVariantMap &objects, const QMap<QString, QString> &objectsToWatch);

    QVariantMap objects() const;
    QVariant value(const QString &key) const;

    /// An invalid value removes the key.
    void setValue(const QString &key, const QVariant &value);
    void replaceEntriesFromDictionary(const QVariantMap &objects);

    /// Observes changes and removals of a key, which are posted as "change <key>" and "remove <key>". If
    /// object is null, this applies to all dictionaries.
    template <std::derived_from<QObject> R>
    static void observe(std::type_identity_t<R> *receiver, const QString &key,
                        const std::shared_ptr<const QMUndoableMutableDictionary> &object,
                        void (R::*handler)(const platform::Notice &)) {
        for (const char *event : {Change, Remove})
            platform::Notifications::observe(receiver, event + key, object, handler);
    }
    static QString keyOf(const platform::Notice &notice) { return notice.name.section(' ', 1); }

    /// Without an undo manager, nothing can be undone.
    void setManager(const std::weak_ptr<QMUndoManager> &manager) { _manager = manager; }

private:
    static constexpr const char *Change = "change ";
    static constexpr const char *Remove = "remove ";

    void registerUndo(const QString &key, const QVariant &oldValue);

    const QMap<QString, QString> _objectsToWatch;
    std::weak_ptr<QMUndoManager> _manager;
    mutable std::mutex _mutex; ///< guards _objects
    QVariantMap _objects;
};
