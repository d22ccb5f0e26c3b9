#pragma once

#include "platform/system/SettingsFile.h"

#include <QStringList>
#include <functional>
#include <memory>
#include <mutex>

namespace platform {

/// The settings of one domain, for all threads of this process: what its file holds, what is yet to be
/// written there, and the defaults. Notifies observers under the names of the keys whose value has changed.
class SettingsStore : public std::enable_shared_from_this<SettingsStore> {
public:
    /// The function is called when synchronize has something to do.
    SettingsStore(const QString &domain, std::function<void()> onChange);

    QVariant value(const QString &key) const;
    QVariant defaultValue(const QString &key) const;
    void setValue(const QString &key, const QVariant &value);
    void registerDefaults(const QVariantMap &values) { addDefaults(values, _registered); }
    void registerLocalizedDefaults(const QVariantMap &values) { addDefaults(values, _localized); }

    /// Writes what was set, and reads what others wrote.
    Result<> synchronize();
    Result<> clear();

private:
    void addDefaults(const QVariantMap &values, QVariantMap &defaults);
    /// Calls a function that takes the changes to the file and answers what it holds then.
    template <class F> Result<> useFile(const F &function);
    /// Calls a function that changes the values of some keys, and answers those that are not the same now.
    template <class F> QStringList change(QStringList keys, const F &function);
    /// Not while a lock is held: handlers may use the settings.
    void notify(const QStringList &changed) const;
    QVariant valueOf(const QString &key) const;
    QVariantMap changes() const;

    const SettingsFile _file;
    const std::function<void()> _onChange;
    std::mutex _fileLock; ///< held while the file is used, and guards the next
    QString _problem;     ///< of the last use

    mutable std::mutex _lock; ///< guards what follows
    QVariantMap _stored;      ///< as it was last read; changes only while the file is used
    QVariantMap _changes;     ///< not yet written; not valid: to be removed
    QVariantMap _localized;
    QVariantMap _registered;
};

} // namespace platform
