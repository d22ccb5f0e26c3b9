#include "platform/system/Volumes.h"

#include "platform/system/Files.h"
#include "tests/support/OwnMounts.h"

#include <QDir>
#include <QTemporaryDir>
#include <algorithm>
#include <fcntl.h>
#include <sys/stat.h>

using namespace platform;

namespace {

Volume volumeAt(const QString &path) {
    const QList<Volume> all = mountedVolumes();
    const auto found =
        std::find_if(all.begin(), all.end(), [&](const Volume &one) { return one.path == path; });
    EXPECT_NE(found, all.end()) << path.toStdString();
    return found == all.end() ? Volume() : *found;
}

TEST(Volumes, ThoseOfUsersAreListedWithWhatMatters) {
    const QTemporaryDir folder;
    withOwnMounts([&] {
        const QString path = folder.filePath("My disk");
        mountDisk(path, "size=1m");
        const Volume disk = volumeAt(path);
        EXPECT_EQ(disk.name, "My disk");
        EXPECT_TRUE(disk.browsable && disk.local && disk.isWritable());
        EXPECT_EQ(disk.size(), 1 << 20);
        ASSERT_TRUE(writeFile(path + "/file", QByteArray(600'000, 'x')));
        EXPECT_LT(disk.availableSpace(), 500'000);
        EXPECT_GT(disk.availableSpace(), 300'000);
        EXPECT_EQ(volumePath(path + "/new folder/new file"), path);

        ASSERT_EQ(mount("", QFile::encodeName(path), "", MS_REMOUNT | MS_RDONLY, ""), 0);
        EXPECT_FALSE(disk.isWritable());
    });
}

TEST(Volumes, ThoseOfTheSystemAreNotForUsers) {
    EXPECT_TRUE(volumeAt("/").browsable);
    EXPECT_FALSE(volumeAt("/proc").browsable);
    EXPECT_FALSE(volumeAt("/dev/shm").browsable);
}

/// Returns the path of any disk of this machine.
QString anyDisk() {
    struct stat file;
    for (const QFileInfo &one : QDir("/dev").entryInfoList(QDir::System))
        if (stat(QFile::encodeName(one.filePath()), &file) == 0 && S_ISBLK(file.st_mode))
            return one.filePath();
    return {};
}

TEST(Volumes, AreKnownByUuidAndLabel) {
    const QTemporaryDir folder;
    // Only root could make a device, so one that exists gets another name.
    const QByteArray disk = QFile::encodeName(anyDisk());
    if (disk.isEmpty())
        GTEST_SKIP() << "There is no disk here.";
    withOwnMounts([&] {
        const int device = open(disk, O_PATH);
        mountDisk("/dev");
        ASSERT_TRUE(writeFile("/dev/sdx1", ""));
        ASSERT_EQ(mount("/proc/self/fd/" + QByteArray::number(device), "/dev/sdx1", "", MS_BIND, ""), 0);
        ASSERT_TRUE(QDir().mkpath("/dev/disk/by-uuid") && QDir().mkpath("/dev/disk/by-label"));
        ASSERT_TRUE(QFile::link("../../sdx1", "/dev/disk/by-uuid/0a1b-2c3d"));
        ASSERT_TRUE(QFile::link("../../sdx1", "/dev/disk/by-label/My\\x20music"));
        ASSERT_EQ(mount("/dev/sdx1", QFile::encodeName(folder.path()), "tmpfs", 0, ""), 0);

        EXPECT_EQ(volumeAt(folder.path()).uuid, "0a1b-2c3d");
        EXPECT_EQ(volumeAt(folder.path()).name, "My music");
        EXPECT_EQ(volumeAt("/").uuid, "");
    });
}

} // namespace
