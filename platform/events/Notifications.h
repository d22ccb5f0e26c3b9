#pragma once

#include <QObject>
#include <QString>
#include <QVariant>
#include <concepts>
#include <functional>
#include <memory>

namespace platform {

/// Tells observers that something happened to an object.
struct Notice {
    QString name;
    std::shared_ptr<const void> object;
    QVariant details; ///< a struct defined by the class that posts the notice; mostly empty

    /// Compares objects by their owners, not by their addresses: a new object may have the address of a
    /// destroyed one.
    bool operator==(const Notice &other) const;
};

/// Passes notices from any thread to observers. Handlers run on the main thread: before post returns if it is
/// called there, otherwise soon, and an equal notice that is still queued isn't queued again. An exception in
/// one handler doesn't keep the others from being called.
///
/// Each name is a constant of the class that posts it.
class Notifications {
public:
    /// Calls a handler for notices of that name about an object, or about any object if it is null, until the
    /// receiver is destroyed, on whatever thread. The receiver stays alive while its handler runs.
    template <class R> static void observe(const std::shared_ptr<std::type_identity_t<R>> &receiver,
                                           const QString &name, const std::shared_ptr<const void> &object,
                                           void (R::*handler)(const Notice &)) {
        add(receiver, receiver.get(), name, object,
            [address = receiver.get(), handler](const Notice &notice) { (address->*handler)(notice); });
    }

    /// The same for widgets and other objects of the main thread.
    template <std::derived_from<QObject> R>
    static void observe(std::type_identity_t<R> *receiver, const QString &name,
                        const std::shared_ptr<const void> &object, void (R::*handler)(const Notice &)) {
        // While an object is being destroyed it is no longer an R, but its children may still post notices.
        const auto call = [address = static_cast<QObject *>(receiver), handler](const Notice &notice) {
            if (R *alive = dynamic_cast<R *>(address))
                (alive->*handler)(notice);
        };
        add(lifeOf(receiver), receiver, name, object, call);
    }

    /// Ends what observe() began for this receiver, name and object.
    static void ignore(const void *receiver, const QString &name, const std::shared_ptr<const void> &object);

    static void post(const QString &name, const std::shared_ptr<const void> &object,
                     const QVariant &details = {});

private:
    static std::weak_ptr<const void> lifeOf(QObject *receiver);
    static void add(const std::weak_ptr<const void> &life, const void *receiver, const QString &name,
                    const std::shared_ptr<const void> &object, std::function<void(const Notice &)> handler);
};

} // namespace platform
