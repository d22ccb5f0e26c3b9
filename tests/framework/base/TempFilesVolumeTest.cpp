#include "framework/base/TempFilesVolume.h"

#include "platform/system/UserDefaults.h"
#include "platform/system/Volumes.h"
#include "tests/support/OwnMounts.h"

#include <QDir>
#include <QElapsedTimer>
#include <QStorageInfo>
#include <QTemporaryDir>
#include <fcntl.h>

using platform::UserDefaults;

TEST(TempFilesVolume, IsTheChosenOneOrThatOfTheHome) {
    const auto volumeFor = [](const QVariant &choice) {
        UserDefaults::standard().setValue("QMTempFilesVolumeUUID", choice);
        return tempFilesVolume();
    };
    EXPECT_EQ(volumeFor({}), QDir::homePath());
    EXPECT_EQ(volumeFor("default"), QDir::homePath());
    EXPECT_EQ(volumeFor("1234-ABCD"), QDir::homePath()) << "not plugged in";

    const QList<platform::Volume> volumes = platform::mountedVolumes();
    ASSERT_FALSE(volumes.isEmpty());
    const platform::Volume &last = volumes.back();
    EXPECT_EQ(volumeFor(last.uuid.isEmpty() ? "QMFakeUUID:" + last.path : last.uuid), last.path);

    const auto space = [](const QString &path) { return QStorageInfo(path).bytesAvailable(); };
    const qint64 most = space(volumeFor("largest")) * 1.01; // other programs write to the disk, too
    for (const platform::Volume &volume : volumes)
        if (volume.browsable && volume.local && volume.isWritable())
            EXPECT_GE(most, space(volume.path)) << volume.path.toStdString();
}

/// Only the first search waits for a server that doesn't answer, and no longer than a second. After that, the
/// largest of the other volumes is used.
TEST(TempFilesVolume, WaitsForNoServerWithoutAnAnswer) {
    const QTemporaryDir folder;
    UserDefaults::standard().setValue("QMTempFilesVolumeUUID", "largest");
    UserDefaults::standard().setValue("QMNoNetworkedVolumes", false);
    withOwnMounts([&] {
        const int server = open("/dev/fuse", O_RDWR);
        const QByteArray options =
            "fd=" + QByteArray::number(server) + ",rootmode=40000,user_id=0,group_id=0,allow_other";
        if (server < 0 ||
            mount("server:/share", QFile::encodeName(folder.path()), "fuse.sshfs", 0, options) != 0)
            _exit(77); // mounting isn't allowed here, so the test is skipped
        const QList<platform::Volume> volumes = volumesForTempFiles();
        EXPECT_TRUE(std::ranges::any_of(
            volumes, [&](const platform::Volume &volume) { return volume.path == folder.path(); }));
        QElapsedTimer time;
        time.start();
        EXPECT_NE(tempFilesVolume(), folder.path());
        EXPECT_LT(time.restart(), 5000);
        for (int file = 0; file < 10; ++file)
            EXPECT_NE(tempFilesVolume(), "");
        EXPECT_LT(time.elapsed(), 5000) << "waiting for it each time would take ten seconds";
    });
}
