#pragma once

#include "platform/base/Result.h"
#include "platform/events/Notifications.h"

namespace platform {

/// Settings by key. Each domain has its own, kept in a property list; all objects for a domain show the same.
/// Any thread may use them, and several programs at once: each writes the keys that it changed. What is set
/// is in the file a fraction of a second later, and when the program ends.
class UserDefaults {
public:
    static UserDefaults &standard(); ///< the editor's own
    explicit UserDefaults(const QString &domain);

    /// What was set; else the default for the user's language; else the one for all; else nothing.
    QVariant value(const QString &key) const;

    /// The same as if nothing had been set.
    QVariant defaultValue(const QString &key) const;

    /// The value as a simple type, which other programs may have stored as another one: "YES", 1, "44100".
    bool boolean(const QString &key, bool absent = false) const;
    qint64 integer(const QString &key, qint64 absent = 0) const;
    double number(const QString &key, double absent = 0) const;
    QString string(const QString &key, const QString &absent = {}) const;

    /// Takes what a property list can hold. A value that is not valid removes the one that was set.
    void setValue(const QString &key, const QVariant &value);

    /// Defaults are not stored. They add to, and replace, those that were registered before.
    void registerDefaults(const QVariantMap &values);
    void registerLocalizedDefaults(const QVariantMap &values);

    /// Calls the handler on the main thread whenever value(key) has changed, whoever changed it, until the
    /// receiver is gone. The notice's name is the key.
    template <class R> void observe(const std::shared_ptr<std::type_identity_t<R>> &receiver,
                                    const QString &key, void (R::*handler)(const Notice &)) const {
        Notifications::observe(receiver, key, domain(), handler);
    }
    template <std::derived_from<QObject> R> void
    observe(std::type_identity_t<R> *receiver, const QString &key, void (R::*handler)(const Notice &)) const {
        Notifications::observe(receiver, key, domain(), handler);
    }

    /// Waits until the file holds what was set, and takes over what other programs wrote. After a failure the
    /// settings still hold, and are written as soon as that works.
    Result<> synchronize();

    /// Forgets all that was ever set, and removes the file.
    Result<> clear();

private:
    std::shared_ptr<const void> domain() const { return _store; }

    std::shared_ptr<class SettingsStore> _store;
};

} // namespace platform
