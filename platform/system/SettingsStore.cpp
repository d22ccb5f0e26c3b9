#include "platform/system/SettingsStore.h"

#include "platform/base/Log.h"
#include "platform/base/PropertyList.h"
#include "platform/events/Notifications.h"

namespace platform {

/// Returns a value with the type that it will have when it is read from the file.
static Result<QVariant> asStored(const QVariant &value) {
    if (!value.isValid())
        return value;
    const auto bytes = writePropertyList(value);
    return bytes ? readPropertyList(*bytes) : bytes.error();
}

SettingsStore::SettingsStore(const QString &domain, std::function<void()> onChange) :
    _file(domain), _onChange(std::move(onChange)) {
    if (const auto stored = _file.read())
        _stored = *stored;
    else
        _onChange(); // reports the error
}

QVariant SettingsStore::value(const QString &key) const {
    const std::lock_guard lock(_lock);
    return valueOf(key);
}

QVariant SettingsStore::defaultValue(const QString &key) const {
    const std::lock_guard lock(_lock);
    return _localized.value(key, _registered.value(key));
}

QVariant SettingsStore::valueOf(const QString &key) const {
    const QVariant stored = _changes.value(key, _stored.value(key));
    return stored.isValid() ? stored : _localized.value(key, _registered.value(key));
}

void SettingsStore::setValue(const QString &key, const QVariant &value) {
    const auto stored = asStored(value);
    if (!stored) {
        qCWarning(logger) << "The setting" << key << "can't be changed:" << stored.error().text;
        return;
    }
    notify(change({key}, [&] { _changes[key] = *stored; }));
    _onChange();
}

void SettingsStore::addDefaults(const QVariantMap &values, QVariantMap &defaults) {
    const auto stored = asStored(values);
    if (!stored) {
        qCWarning(logger) << "Defaults of" << values.keys() << "are left out:" << stored.error().text;
        return;
    }
    notify(change(values.keys(), [&] { defaults.insert(stored->toMap()); }));
}

Result<> SettingsStore::synchronize() {
    return useFile([this](const QVariantMap &changes) {
        return changes.isEmpty() ? _file.read() : _file.change(changes, _stored);
    });
}

Result<> SettingsStore::clear() {
    return useFile([this](const QVariantMap &) { return _file.remove(); });
}

template <class F> Result<> SettingsStore::useFile(const F &function) {
    std::unique_lock fileLock(_fileLock);
    const QVariantMap done = changes();
    const Result<QVariantMap> stored = function(done);
    const QString problem = stored ? QString() : stored.error().text;
    if (!problem.isEmpty() && problem != _problem)
        qCWarning(logger) << _file.path() << problem;
    _problem = problem;
    if (!stored)
        return stored.error();

    const QStringList changed = change(_stored.keys() + stored->keys() + done.keys(), [&] {
        _stored = *stored;
        _changes.removeIf([&](const std::pair<const QString &, QVariant &> &change) {
            return done.contains(change.first) && samePropertyList(done[change.first], change.second);
        });
    });
    fileLock.unlock();
    notify(changed);
    return {};
}

QVariantMap SettingsStore::changes() const {
    const std::lock_guard lock(_lock);
    return _changes;
}

template <class F> QStringList SettingsStore::change(QStringList keys, const F &function) {
    keys.removeDuplicates();
    const std::lock_guard lock(_lock);
    QVariantList before;
    for (const QString &key : keys)
        before.append(valueOf(key));
    function();
    keys.removeIf([&](const QString &key) { return samePropertyList(before.takeFirst(), valueOf(key)); });
    return keys;
}

void SettingsStore::notify(const QStringList &changed) const {
    for (const QString &key : changed)
        Notifications::post(key, shared_from_this());
}

} // namespace platform
