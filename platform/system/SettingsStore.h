#pragma once

#include "platform/system/SettingsFile.h"

#include <QStringList>
#include <functional>
#include <memory>
#include <mutex>

namespace platform {

/// The settings of one domain, for all threads of this process: the content of its file, changes that aren't
/// written yet, and the defaults. Posts a notice for each key whose value has changed, with the key as its
/// name.
class SettingsStore : public std::enable_shared_from_this<SettingsStore> {
public:
    /// Calls onChange when synchronize has something to write.
    SettingsStore(const QString &domain, std::function<void()> onChange);

    QVariant value(const QString &key) const;
    QVariant defaultValue(const QString &key) const;
    void setValue(const QString &key, const QVariant &value);
    void registerDefaults(const QVariantMap &values) { addDefaults(values, _registered); }
    void registerLocalizedDefaults(const QVariantMap &values) { addDefaults(values, _localized); }

    /// Writes the changes, and reads those of other programs.
    Result<> synchronize();
    Result<> clear();

private:
    void addDefaults(const QVariantMap &values, QVariantMap &defaults);
    /// Calls a function that gets the unsaved changes and returns the new content of the file.
    template <class F> Result<> useFile(const F &function);
    /// Calls a function that may change the values of the given keys, and returns the keys whose values have
    /// changed.
    template <class F> QStringList change(QStringList keys, const F &function);
    /// Call this without holding a lock: handlers may use the settings.
    void notify(const QStringList &changed) const;
    QVariant valueOf(const QString &key) const;
    QVariantMap changes() const;

    const SettingsFile _file;
    const std::function<void()> _onChange;
    std::mutex _fileLock; ///< held while the file is used; guards _problem
    QString _problem;     ///< the error of the last use, if any

    mutable std::mutex _lock; ///< guards the following members
    QVariantMap _stored;  ///< content of the file when it was last read; changes only while the file is used
    QVariantMap _changes; ///< not written yet; an invalid value removes its key
    QVariantMap _localized;
    QVariantMap _registered;
};

} // namespace platform
