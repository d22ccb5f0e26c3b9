#pragma once

#include <QObject>
#include <QString>
#include <QVariant>
#include <concepts>
#include <functional>
#include <memory>

namespace platform {

/// That something happened to an object.
struct Notice {
    QString name;
    std::shared_ptr<const void> object;
    QVariant details; ///< a struct of whoever posts it, for most none

    /// Objects are equal when they have one owner. Their addresses say nothing: a new object may have a dead
    /// one's.
    bool operator==(const Notice &other) const;
};

/// Tells whoever listens that something changed. Any thread posts; handlers run on the main thread: before
/// post returns when it is called there, else soon, and then an equal notice that still waits is not queued
/// again. An exception of one handler keeps nobody else from hearing.
///
/// Each name is a constant of the class that posts it.
class Notifications {
public:
    /// Until the receiver is gone, on whatever thread; it is held while its handler runs. Without an object:
    /// whoever posts.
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
        // An object that is being destroyed is no longer an R while its children go, and they may well post.
        const auto call = [address = static_cast<QObject *>(receiver), handler](const Notice &notice) {
            if (R *alive = dynamic_cast<R *>(address))
                (alive->*handler)(notice);
        };
        add(lifeOf(receiver), receiver, name, object, call);
    }

    /// Takes back what the receiver observes under this name of this object.
    static void ignore(const void *receiver, const QString &name, const std::shared_ptr<const void> &object);

    static void post(const QString &name, const std::shared_ptr<const void> &object,
                     const QVariant &details = {});

private:
    static std::weak_ptr<const void> lifeOf(QObject *receiver);
    static void add(const std::weak_ptr<const void> &life, const void *receiver, const QString &name,
                    const std::shared_ptr<const void> &object, std::function<void(const Notice &)> handler);
};

} // namespace platform
