#pragma once

#include <QVariantMap>
#include <mutex>

/// What was copied or cut in one document, for all documents of the running editor. Other programs never see
/// it. Any thread.
class QMPasteboard {
public:
    static QMPasteboard &sharedInstance();

    QVariantMap sharedObjects() const;
    bool hasObjectForKey(const QString &key) const;
    /// They come to what is there, or replace it.
    void addObjects(const QVariantMap &objects);
    void clear(); ///< also when the editor ends: sounds take their temporary files along

private:
    mutable std::mutex _mutex; ///< guards the objects
    QVariantMap _objects;
};
