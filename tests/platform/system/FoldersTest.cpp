#include "platform/system/Folders.h"

#include "tests/support/OwnMounts.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

using namespace platform;

namespace {

QString inCache() { return qEnvironmentVariable("XDG_CACHE_HOME") + "/VelmoraPro"; }

TEST(Folders, TemporaryFilesLieOnTheVolumeOfTheirTarget) {
    const QTemporaryDir folder;
    withOwnMounts([&] {
        const QString disk = folder.path(), own = disk + "/.VelmoraPro-" + QString::number(getuid());
        mountDisk(disk);

        const QString target = disk + "/new folder/" + QString(83, QChar(0x2665)) + ".wav";
        const auto first = newTemporaryFileFor(target), second = newTemporaryFileFor(target);
        ASSERT_TRUE(first && second);
        EXPECT_NE(*first, *second);
        EXPECT_EQ(QFileInfo(*first).path(), own);
        EXPECT_TRUE(first->endsWith(".wav"));
        EXPECT_EQ(QFile(*first).permissions() & QFile::Permissions(0x77), QFile::Permissions());
        EXPECT_EQ(QFile(own).permissions() & QFile::Permissions(0x77), QFile::Permissions());

        EXPECT_EQ(QFileInfo(*newTemporaryFileFor(QDir::homePath() + "/a.wav")).path(), inCache());
        EXPECT_EQ(QFileInfo(*newTemporaryFile("aif")).path(), inCache());
        EXPECT_TRUE(newTemporaryFile("aif")->endsWith(".aif"));
        EXPECT_TRUE(QFileInfo(*recoveredFolder(own)).isDir());
    });
}

TEST(Folders, WhatOthersPutInTheirPlaceIsNotUsed) {
    const QTemporaryDir folder, elsewhere;
    withOwnMounts([&] {
        mountDisk(folder.path());
        const QString own = folder.path() + "/.VelmoraPro-" + QString::number(getuid());
        ASSERT_TRUE(QFile::link(elsewhere.path(), own));

        EXPECT_FALSE(temporaryFolder(folder.path()));
        EXPECT_EQ(QFileInfo(*newTemporaryFileFor(folder.filePath("a.wav"))).path(), inCache());
        EXPECT_TRUE(QDir(elsewhere.path()).isEmpty());
    });
}

} // namespace
