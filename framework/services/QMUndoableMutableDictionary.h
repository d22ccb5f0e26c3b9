#pragma once

#include "platform/events/Notifications.h"

#include <QMap>
#include <QVariantMap>
#include <memory>
#include <mutex>

class QMUndoManager;

/// Settings and metadata of a track. Changes of some keys can be undone. Any thread reads, the main thread
/// changes.
class QMUndoableMutableDictionary : public std::enable_shared_from_this<QMUndoableMutableDictionary> {
public:
    /// The second lists the keys that can be undone, with what the undo menu calls their change.
    QMUndoableMutableDictionary(const QVariantMap &objects, const QMap<QString, QString> &objectsToWatch);

    QVariantMap objects() const;
    QVariant value(const QString &key) const;

    /// A value that is not valid removes the key.
    void setValue(const QString &key, const QVariant &value);
    void replaceEntriesFromDictionary(const QVariantMap &objects);

    /// Each change is posted as "change <key>" or "remove <key>". This hears both, without an object those of
    /// all dictionaries.
    template <std::derived_from<QObject> R>
    static void observe(std::type_identity_t<R> *receiver, const QString &key,
                        const std::shared_ptr<const QMUndoableMutableDictionary> &object,
                        void (R::*handler)(const platform::Notice &)) {
        for (const char *event : {Change, Remove})
            platform::Notifications::observe(receiver, event + key, object, handler);
    }
    static QString keyOf(const platform::Notice &notice) { return notice.name.section(' ', 1); }

    /// Without one nothing can be undone.
    void setManager(const std::weak_ptr<QMUndoManager> &manager) { _manager = manager; }

private:
    static constexpr const char *Change = "change ";
    static constexpr const char *Remove = "remove ";

    void registerUndo(const QString &key, const QVariant &oldValue);

    const QMap<QString, QString> _objectsToWatch;
    std::weak_ptr<QMUndoManager> _manager;
    mutable std::mutex _mutex; ///< guards the objects
    QVariantMap _objects;
};
