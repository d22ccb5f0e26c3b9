#include "platform/system/Session.h"

#include "platform/system/Files.h"
#include "tests/platform/system/OtherProgram.h"
#include "tests/support/Desktop.h"

#include <QTemporaryDir>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

using namespace platform;

namespace {

TEST(Session, TheDesktopShowsNoticesAndStaysAwake) {
    Desktop desktop;
    notifyUser("Finished", "Rock & Roll <live>");
    ASSERT_TRUE(desktop.heard(1));
    EXPECT_EQ(desktop.calls.first(), "Notify");
    EXPECT_EQ(desktop.arguments.first()[3], "Finished");
    EXPECT_EQ(desktop.arguments.first()[4], "Rock &amp; Roll &lt;live&gt;");

    {
        const KeepAwake awake("Saving");
        ASSERT_TRUE(desktop.heard(2));
        EXPECT_EQ(desktop.arguments.last(), (QVariantList{"velmora-pro", 0u, "Saving", 4u}));
    }
    ASSERT_TRUE(desktop.heard(3));
    EXPECT_EQ(desktop.calls.last(), "Uninhibit");
    EXPECT_EQ(desktop.arguments.last(), QVariantList{77u});

    const KeepScreenOn on("Spectrum");
    ASSERT_TRUE(desktop.heard(4));
    EXPECT_EQ(desktop.arguments.last(), (QVariantList{"velmora-pro", 0u, "Spectrum", 8u}));
}

const OtherProgram usesTheBus("use the bus", [] {
    notifyUser("title", "text");
    { const KeepAwake awake("test"); }
    // After waiting for a silent bus, the process can't end in the normal way.
    _exit(0);
});

TEST(Session, ABusThatNeverAnswersHoldsNobodyUp) {
    const QTemporaryDir folder;
    const QByteArray path = folder.filePath("bus").toUtf8();
    sockaddr_un address{AF_UNIX, {}};
    qstrncpy(address.sun_path, path, sizeof address.sun_path);
    const OpenFile bus(socket(AF_UNIX, SOCK_STREAM, 0));
    ASSERT_EQ(bind(bus, reinterpret_cast<sockaddr *>(&address), sizeof address), 0);
    ASSERT_EQ(listen(bus, 5), 0);
    const QByteArray usual = qgetenv("DBUS_SESSION_BUS_ADDRESS");
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=" + path);

    QProcess program;
    usesTheBus.start(program);
    qputenv("DBUS_SESSION_BUS_ADDRESS", usual);
    EXPECT_TRUE(program.waitForFinished(10'000));
    program.kill();
}

} // namespace
