#include "platform/system/Session.h"

#include "platform/events/Threads.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QVariantMap>
#include <span>

namespace platform {

namespace {

const char Program[] = "Velmora Pro";
const char DesktopFile[] = "velmora-pro"; ///< identifies the name and the icon for the session manager

/// Even connecting to the bus may take long, so everything happens in the background. The queue is never
/// destroyed, because threads may outlive main().
SerialQueue &bus() {
    static auto *queue = new SerialQueue;
    return *queue;
}

/// The services of desktops that can prevent an action. Each desktop supports one of them.
struct Guard {
    const char *service;
    const char *path;
    const char *interface;
    const char *release;
    QVariantList (*request)(const QString &reason);
};

constexpr uint NoLogOut = 1, NoSuspend = 4, NoBlanking = 8;

template <uint Flag> constexpr Guard sessionManager = {
    "org.gnome.SessionManager", "/org/gnome/SessionManager", "org.gnome.SessionManager", "Uninhibit",
    [](const QString &reason) { return QVariantList{DesktopFile, 0u, reason, Flag}; }};

QVariantList programAndReason(const QString &reason) { return {Program, reason}; }

const Guard againstSleep[] = {
    {"org.freedesktop.PowerManagement", "/org/freedesktop/PowerManagement/Inhibit",
     "org.freedesktop.PowerManagement.Inhibit", "UnInhibit", programAndReason},
    sessionManager<NoSuspend>,
};
const Guard againstLogOut[] = {sessionManager<NoLogOut>};
const Guard againstBlanking[] = {
    {"org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "org.freedesktop.ScreenSaver",
     "UnInhibit", programAndReason},
    sessionManager<NoBlanking>,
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
        const QString plain = text.toHtmlEscaped(); // desktops interpret the text as markup
        call.setArguments({Program, 0u, "", title, plain, QStringList(), QVariantMap(), -1});
        QDBusConnection::sessionBus().send(call);
    });
}

void holdBack(const Completion &completion) {
    bus().async([completion] { completion.wait(); });
}

/// Used only in the queue.
struct Inhibitor::Request {
    const Guard *guard = nullptr;
    QVariant number;
};

Inhibitor::Inhibitor(Of what, const QString &reason) : _request(std::make_shared<Request>()) {
    const std::span<const Guard> guards = what == Of::Sleep    ? std::span<const Guard>(againstSleep)
                                          : what == Of::LogOut ? std::span<const Guard>(againstLogOut)
                                                               : againstBlanking;
    bus().async([request = _request, reason, guards] {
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

Inhibitor::~Inhibitor() {
    bus().async([request = _request] {
        if (request->guard)
            QDBusConnection::sessionBus().send(
                callTo(*request->guard, request->guard->release, {request->number}));
    });
}

} // namespace platform
