#include "platform/system/Session.h"

#include "platform/events/Threads.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QVariantMap>

namespace platform {

namespace {

const char Program[] = "Velmora Pro";

/// Even the way to the bus may take long, so all of it happens in the background. Never destroyed, as threads
/// may outlive main().
SerialQueue &bus() {
    static auto *queue = new SerialQueue;
    return *queue;
}

/// What keeps a desktop awake. Each has one of them.
struct Guard {
    const char *service;
    const char *path;
    const char *interface;
    const char *release;
    QVariantList (*request)(const QString &reason);
};

constexpr uint NoSuspend = 4;

const Guard guards[] = {
    {"org.freedesktop.PowerManagement", "/org/freedesktop/PowerManagement/Inhibit",
     "org.freedesktop.PowerManagement.Inhibit", "UnInhibit",
     [](const QString &reason) {
         return QVariantList{Program, reason};
     }},
    {"org.gnome.SessionManager", "/org/gnome/SessionManager", "org.gnome.SessionManager", "Uninhibit",
     [](const QString &reason) {
         return QVariantList{Program, 0u, reason, NoSuspend};
     }},
};

QDBusMessage callTo(const Guard &guard, const QString &method, const QVariantList &arguments) {
    QDBusMessage call = QDBusMessage::createMethodCall(guard.service, guard.path, guard.interface, method);
    call.setArguments(arguments);
    return call;
}

} // namespace

void notifyUser(const QString &title, const QString &text) {
    bus().async([title, text] {
        const QString service = "org.freedesktop.Notifications";
        QDBusMessage call =
            QDBusMessage::createMethodCall(service, "/org/freedesktop/Notifications", service, "Notify");
        const QString plain = text.toHtmlEscaped(); // desktops take it for markup
        call.setArguments({Program, 0u, "", title, plain, QStringList(), QVariantMap(), -1});
        QDBusConnection::sessionBus().send(call);
    });
}

/// Used in the queue only.
struct KeepAwake::Request {
    const Guard *guard = nullptr;
    QVariant number;
};

KeepAwake::KeepAwake(const QString &reason) : _request(std::make_shared<Request>()) {
    bus().async([request = _request, reason] {
        for (const Guard &guard : guards) {
            const QDBusMessage call = callTo(guard, "Inhibit", guard.request(reason));
            const QDBusMessage answer = QDBusConnection::sessionBus().call(call, QDBus::Block, 2000);
            if (answer.type() == QDBusMessage::ReplyMessage && !answer.arguments().isEmpty()) {
                *request = {&guard, answer.arguments().first()};
                return;
            }
        }
    });
}

KeepAwake::~KeepAwake() {
    bus().async([request = _request] {
        if (request->guard)
            QDBusConnection::sessionBus().send(
                callTo(*request->guard, request->guard->release, {request->number}));
    });
}

} // namespace platform
