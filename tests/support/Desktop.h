#pragma once

#include "tests/support/ComesTrue.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <QProcess>
#include <gtest/gtest.h>

/// A desktop for this test alone: it answers what programs ask of one, and remembers it. To be made before
/// anything else uses the bus.
class Desktop : private QDBusVirtualObject {
public:
    Desktop() {
        _daemon.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        EXPECT_TRUE(_daemon.waitForReadyRead());
        const QByteArray address = _daemon.readLine().trimmed();
        qputenv("DBUS_SESSION_BUS_ADDRESS", address);
        QDBusConnection bus = QDBusConnection::connectToBus(address, "desktop");
        EXPECT_TRUE(bus.registerVirtualObject("/org", this, QDBusConnection::SubPath));
        EXPECT_TRUE(bus.registerService("org.freedesktop.Notifications"));
        EXPECT_TRUE(bus.registerService("org.gnome.SessionManager"));
    }

    ~Desktop() override {
        _daemon.kill();
        _daemon.waitForFinished();
    }

    bool heard(int count) const {
        return comesTrue([&] { return calls.size() >= count; }) && calls.size() == count;
    }

    QStringList calls;
    QList<QVariantList> arguments; ///< of each call

private:
    QString introspect(const QString &) const override { return {}; }

    bool handleMessage(const QDBusMessage &message, const QDBusConnection &connection) override {
        calls += message.member();
        arguments.append(message.arguments());
        return connection.send(message.createReply(QVariant(77u)));
    }

    QProcess _daemon;
};
