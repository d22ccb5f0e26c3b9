#pragma once

#include "platform/system/Session.h"
#include "tests/support/ComesTrue.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <QProcess>
#include <gtest/gtest.h>

/// Starts a message bus for the test program. It exists from the start, because a program keeps using the
/// first bus to which it connects.
class DesktopBus : public testing::Environment {
    void SetUp() override {
        _daemon.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        ASSERT_TRUE(_daemon.waitForReadyRead());
        qputenv("DBUS_SESSION_BUS_ADDRESS", _daemon.readLine().trimmed());
    }
    void TearDown() override {
        _daemon.kill();
        _daemon.waitForFinished();
    }
    QProcess _daemon;
};
inline testing::Environment *const desktopBus = testing::AddGlobalTestEnvironment(new DesktopBus);

/// A desktop for a single test. It answers the requests of programs, and records them.
class Desktop : private QDBusVirtualObject {
public:
    Desktop() {
        QDBusConnection bus =
            QDBusConnection::connectToBus(qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS"), "desktop");
        EXPECT_TRUE(bus.registerVirtualObject("/org", this, QDBusConnection::SubPath));
        EXPECT_TRUE(bus.registerService("org.freedesktop.Notifications"));
        EXPECT_TRUE(bus.registerService("org.gnome.SessionManager"));
        EXPECT_TRUE(bus.registerService("org.freedesktop.portal.Desktop"));
        platform::notifyUser("Hello", ""); // arrives after all requests of earlier tests
        EXPECT_TRUE(comesTrue([&] { return calls.contains("Notify"); }));
        calls.clear();
        arguments.clear();
    }

    ~Desktop() override { QDBusConnection::disconnectFromBus("desktop"); }

    bool heard(int count) const {
        return comesTrue([&] { return calls.size() >= count; }) && calls.size() == count;
    }

    QStringList calls;
    QList<QVariantList> arguments; ///< of each call
    QVariant answer = 77u;

private:
    QString introspect(const QString &) const override { return {}; }

    bool handleMessage(const QDBusMessage &message, const QDBusConnection &connection) override {
        calls += message.member();
        arguments.append(message.arguments());
        return connection.send(message.createReply(answer));
    }
};
