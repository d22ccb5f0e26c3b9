#pragma once

#include "platform/base/Result.h"
#include "platform/events/Notifications.h"

namespace platform {

/// Settings by key. Each domain is stored in a property list of its own. Thread-safe, and safe for several
/// programs at once: each writes only the keys that it changed, and soon hears of the others' changes. Copies
/// share their values.
class UserDefaults {
public:
    /// The editor's own settings. They are written to the file within a fraction of a second, and when the
    /// program ends.
    static UserDefaults &standard();
    explicit UserDefaults(const QString &domain);

    /// Returns the value that was set, or else the default, or else an invalid value.
    QVariant value(const QString &key) const;

    /// Returns the value that a key has when nothing was set.
    QVariant defaultValue(const QString &key) const;

    /// These return the value as a simple type, although other programs may have stored it as another one:
    /// "YES", 1, "44100".
    bool boolean(const QString &key, bool absent = false) const;
    qint64 integer(const QString &key, qint64 absent = 0) const;
    double number(const QString &key, double absent = 0) const;
    QString string(const QString &key, const QString &absent = {}) const;

    /// Sets a value of any type that property lists support. An invalid value removes the one that was set.
    void setValue(const QString &key, const QVariant &value);

    /// Adds defaults, which aren't stored, and replaces earlier ones with the same keys.
    void registerDefaults(const QVariantMap &values);

    /// Calls the handler on the main thread whenever value(key) has changed, for any reason, until the
    /// receiver is destroyed. The name of the notice is the key.
    template <class R> void observe(const std::shared_ptr<std::type_identity_t<R>> &receiver,
                                    const QString &key, void (R::*handler)(const Notice &)) const {
        Notifications::observe(receiver, key, domain(), handler);
    }
    template <std::derived_from<QObject> R> void
    observe(std::type_identity_t<R> *receiver, const QString &key, void (R::*handler)(const Notice &)) const {
        Notifications::observe(receiver, key, domain(), handler);
    }

    /// Waits until all changes are written to the file, and reads those of other programs. After a failure
    /// the settings stay valid in memory, and are written together with the next change.
    Result<> synchronize();

    /// Removes all values that were set.
    Result<> clear();

private:
    struct Domain;
    std::shared_ptr<const void> domain() const { return _domain; }
    void synchronizeSoon();
    void watchFile();

    std::shared_ptr<Domain> _domain;
};

} // namespace platform
