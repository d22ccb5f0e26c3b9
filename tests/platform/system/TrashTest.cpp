#include "platform/system/Trash.h"

#include "platform/system/Files.h"
#include "tests/support/OwnMounts.h"

#include <QDir>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <sys/stat.h>

using namespace platform;
using testing::HasSubstr;

namespace {

TEST(Trash, TakesFilesAndKnowsWhereTheyWere) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("100 % Söng.wav");
    const QString trash = qEnvironmentVariable("XDG_DATA_HOME") + "/Trash";
    for (const char *content : {"first", "second"}) {
        ASSERT_TRUE(writeFile(path, content));
        EXPECT_EQ(*readFile(*moveToTrash(path)), content);
        EXPECT_FALSE(QFile::exists(path));
    }
    EXPECT_EQ(*readFile(trash + "/files/100 % Söng.wav"), "first");
    EXPECT_EQ(*readFile(trash + "/files/2 100 % Söng.wav"), "second");
    EXPECT_THAT(readFile(trash + "/info/2 100 % Söng.wav.trashinfo")->toStdString(),
                HasSubstr("\nPath=" + folder.path().toStdString() + "/100%20%25%20S%C3%B6ng.wav\n"));
    EXPECT_FALSE(moveToTrash(path));
}

/// A file with the same name in the current folder must stay.
TEST(Trash, TakesFilesFromFoldersWithAnyName) {
    const QTemporaryDir folder;
    const QByteArray place = folder.path().toUtf8() + "/caf\xE9";
    const QString path = QFile::decodeName(place) + "/in café.wav";
    ASSERT_EQ(mkdir(place, 0700), 0);
    ASSERT_TRUE(writeFile(path, "this"));
    const QString before = QDir::currentPath();
    ASSERT_TRUE(QDir::setCurrent(folder.path()));
    ASSERT_TRUE(writeFile("in café.wav", "other"));
    EXPECT_TRUE(moveToTrash(path));
    EXPECT_TRUE(QDir::setCurrent(before));
    EXPECT_EQ(*readFile(folder.filePath("in café.wav")), "other");
    const QString trash = qEnvironmentVariable("XDG_DATA_HOME") + "/Trash";
    EXPECT_EQ(*readFile(trash + "/files/in café.wav"), "this");
    EXPECT_THAT(readFile(trash + "/info/in café.wav.trashinfo")->toStdString(),
                HasSubstr("/caf%E9/in%20caf%C3%A9.wav\n"));
    EXPECT_EQ(rmdir(place), 0); // QTemporaryDir can't remove this name
}

TEST(Trash, TakesAFileThatIsReplaced) {
    const QTemporaryDir folder;
    const QString old = folder.filePath("replaced.wav"), newFile = folder.filePath("new");
    ASSERT_TRUE(writeFile(old, "old") && writeFile(newFile, "new"));
    ASSERT_TRUE(QFile::setPermissions(old, QFile::ReadOwner));
    ASSERT_TRUE(replaceAndTrash(newFile, old));
    EXPECT_EQ(*readFile(old), "new");
    EXPECT_FALSE(QFile::exists(newFile));
    EXPECT_EQ(QFile::permissions(old) & QFile::ReadOther, 0);
    const QString trash = qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files/";
    EXPECT_EQ(*readFile(trash + "replaced.wav"), "old");

    EXPECT_FALSE(replaceAndTrash(folder.filePath("missing"), old));
    EXPECT_EQ(*readFile(old), "new") << "each stays where it was";
    EXPECT_FALSE(QFile::exists(trash + "2 replaced.wav"));
}

TEST(Trash, IsThatOfTheVolumeOrTheFileStays) {
    const QTemporaryDir folder;
    withOwnMounts([&] {
        mountDisk(folder.path());
        const QString trash = folder.filePath(".Trash-" + QString::number(getuid()));
        ASSERT_TRUE(QDir(folder.path()).mkdir("Songs"));
        ASSERT_TRUE(writeFile(folder.filePath("Songs/a.wav"), "a"));
        ASSERT_TRUE(writeFile(folder.filePath("b.wav"), "b"));

        ASSERT_TRUE(moveToTrash(folder.filePath("Songs/a.wav")));
        EXPECT_EQ(*readFile(trash + "/files/a.wav"), "a");
        EXPECT_THAT(readFile(trash + "/info/a.wav.trashinfo")->toStdString(),
                    HasSubstr("\nPath=Songs/a.wav\n"));

        ASSERT_EQ(mount("", QFile::encodeName(folder.path()), "", MS_REMOUNT | MS_RDONLY, ""), 0);
        EXPECT_FALSE(moveToTrash(folder.filePath("b.wav")));
        EXPECT_EQ(*readFile(folder.filePath("b.wav")), "b");
    });
}

} // namespace
