#include "platform/system/Folders.h"

#include "tests/support/OwnMounts.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

using namespace platform;

namespace {

QString inCache() { return qEnvironmentVariable("XDG_CACHE_HOME") + "/VelmoraPro"; }

TEST(Folders, TemporaryOnesLieOnTheVolumeOfAPath) {
    const QTemporaryDir folder;
    withOwnMounts([&] {
        const QString disk = folder.path(), own = disk + "/.VelmoraPro-" + QString::number(getuid());
        mountDisk(disk);

        EXPECT_EQ(*temporaryFolder(disk + "/new folder/a.wav"), own);
        EXPECT_EQ(QFile(own).permissions() & QFile::Permissions(0x77), QFile::Permissions());
        EXPECT_EQ(*temporaryFolder(QDir::homePath() + "/a.wav"), inCache());
        EXPECT_TRUE(QFileInfo(*recoveredFolder(own)).isDir());
    });
}

TEST(Folders, TemporaryFilesAreTheUsersOwn) {
    const auto first = newTemporaryFile("aif"), second = newTemporaryFile("aif");
    ASSERT_TRUE(first && second);
    EXPECT_NE(*first, *second);
    EXPECT_TRUE(first->startsWith(inCache()) && first->endsWith(".aif")) << first->toStdString();
    EXPECT_EQ(QFile(*first).permissions() & QFile::Permissions(0x77), QFile::Permissions());
}

TEST(Folders, WhatOthersPutInTheirPlaceIsNotUsed) {
    const QTemporaryDir folder, elsewhere;
    withOwnMounts([&] {
        mountDisk(folder.path());
        const QString own = folder.path() + "/.VelmoraPro-" + QString::number(getuid());
        ASSERT_TRUE(QFile::link(elsewhere.path(), own));

        EXPECT_FALSE(temporaryFolder(folder.path()));
        EXPECT_TRUE(QDir(elsewhere.path()).isEmpty());
    });
}

} // namespace
