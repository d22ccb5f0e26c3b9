#pragma once

#include <QVariantMap>
#include <mutex>

/// The clipboard for objects of documents, shared by all documents of the running editor but not with other
/// programs. Thread-safe.
class QMPasteboard {
public:
    static QMPasteboard &sharedInstance();

    QVariantMap sharedObjects() const;
    bool hasObjectForKey(const QString &key) const;
    /// Adds objects to those on the pasteboard, and replaces the ones with the same keys.
    void addObjects(const QVariantMap &objects);
    void clear(); ///< also called when the editor ends, so that sounds remove their temporary files

private:
    mutable std::mutex _mutex; ///< guards the objects
    QVariantMap _objects;
};
