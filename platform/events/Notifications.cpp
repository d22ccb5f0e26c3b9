#include "platform/events/Notifications.h"

#include "platform/events/Threads.h"

#include <algorithm>
#include <deque>
#include <map>
#include <mutex>
#include <vector>

namespace platform {

template <class A, class B> static bool haveOneOwner(const A &a, const B &b) {
    return !a.owner_before(b) && !b.owner_before(a);
}

bool Notice::operator==(const Notice &other) const {
    return name == other.name && haveOneOwner(object, other.object) && details == other.details;
}

namespace {

struct Listener {
    bool isGone() const { return life.expired() || (!hearsAll && object.expired()); }
    bool hears(const std::shared_ptr<const void> &poster) const {
        return hearsAll || haveOneOwner(object, poster);
    }

    std::weak_ptr<const void> life; ///< that of the receiver
    const void *receiver;
    std::weak_ptr<const void> object;
    bool hearsAll;
    std::function<void(const Notice &)> handler;
};

using Listeners = std::vector<std::shared_ptr<const Listener>>;

struct Centre {
    std::mutex mutex; ///< guards the following members
    std::map<QString, Listeners> listeners;
    std::deque<Notice> waiting; ///< for the main thread
};

} // namespace

/// This object is never destroyed, because threads may outlive main().
static Centre &centre() {
    static auto *centre = new Centre;
    return *centre;
}

/// Returns weak pointers, so that a listener that is removed by the handler of another one isn't called.
static std::vector<std::weak_ptr<const Listener>> listenersFor(const Notice &notice) {
    const std::lock_guard lock(centre().mutex);
    Listeners &all = centre().listeners[notice.name];
    std::erase_if(all, [](const auto &listener) { return listener->isGone(); });
    std::vector<std::weak_ptr<const Listener>> found;
    std::copy_if(all.begin(), all.end(), std::back_inserter(found),
                 [&](const auto &listener) { return listener->hears(notice.object); });
    return found;
}

static void deliver(const Notice &notice) {
    for (const std::weak_ptr<const Listener> &candidate : listenersFor(notice)) {
        const std::shared_ptr<const Listener> listener = candidate.lock();
        const std::shared_ptr<const void> receiver = listener ? listener->life.lock() : nullptr;
        if (!receiver)
            continue;
        try {
            listener->handler(notice);
        } catch (...) {
            reportException();
        }
    }
}

static void deliverNext() {
    std::unique_lock lock(centre().mutex);
    const Notice notice = std::move(centre().waiting.front());
    centre().waiting.pop_front();
    lock.unlock();
    deliver(notice);
}

void Notifications::post(const QString &name, const std::shared_ptr<const void> &object,
                         const QVariant &details) {
    const Notice notice{name, object, details};
    if (onMainThread()) {
        deliver(notice);
        return;
    }
    const std::lock_guard lock(centre().mutex);
    std::deque<Notice> &waiting = centre().waiting;
    if (std::find(waiting.begin(), waiting.end(), notice) != waiting.end())
        return;
    waiting.push_back(notice);
    inMainAfter(0, deliverNext);
}

void Notifications::ignore(const void *receiver, const QString &name,
                           const std::shared_ptr<const void> &object) {
    const std::lock_guard lock(centre().mutex);
    std::erase_if(centre().listeners[name], [&](const auto &listener) {
        return listener->receiver == receiver && listener->hearsAll == !object &&
               haveOneOwner(listener->object, object);
    });
}

/// Returns a pointer that expires with the receiver: a connection holds the object.
std::weak_ptr<const void> Notifications::lifeOf(QObject *receiver) {
    const auto life = std::make_shared<char>();
    QObject::connect(receiver, &QObject::destroyed, [life] {});
    return life;
}

void Notifications::add(const std::weak_ptr<const void> &life, const void *receiver, const QString &name,
                        const std::shared_ptr<const void> &object,
                        std::function<void(const Notice &)> handler) {
    const std::lock_guard lock(centre().mutex);
    Listeners &listeners = centre().listeners[name];
    // Cleans up only before the list grows, because there may be thousands of listeners.
    if (listeners.size() == listeners.capacity())
        std::erase_if(listeners, [](const auto &listener) { return listener->isGone(); });
    listeners.push_back(
        std::make_shared<Listener>(Listener{life, receiver, object, !object, std::move(handler)}));
}

} // namespace platform
