#include "platform/system/Files.h"

#include "platform/system/Folders.h"
#include "tests/support/OwnMounts.h"

#include <QDir>
#include <QTemporaryDir>
#include <fcntl.h>
#include <filesystem>
#include <gmock/gmock.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <optional>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <thread>

using namespace platform;

namespace {

int modeOf(const QString &path) {
    struct stat found = {};
    stat(QFile::encodeName(path), &found);
    return found.st_mode & 0777;
}

QStringList allIn(const QString &folder) {
    const auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    return QDir(folder).entryList(all, QDir::Name);
}

TEST(Files, NewContentTakesThePlaceOfTheOldAndKeepsWhatBelongsToTheFile) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("Song.wav"), link = folder.filePath("link.wav");
    ASSERT_TRUE(writeFile(path, "old"));
    EXPECT_EQ(
        modeOf(path), 0666 & ~[] {
            const mode_t mask = umask(0);
            umask(mask);
            return mask;
        }());
    ASSERT_EQ(chmod(QFile::encodeName(path), 0640), 0);
    ASSERT_EQ(setxattr(QFile::encodeName(path), "user.xdg.tags", "live", 4, 0), 0);
    ASSERT_TRUE(QFile::link("Song.wav", link));

    ASSERT_TRUE(writeFile(link, "new"));

    EXPECT_EQ(*readFile(path), "new");
    EXPECT_EQ(modeOf(path), 0640);
    EXPECT_EQ(getxattr(QFile::encodeName(path), "user.xdg.tags", nullptr, 0), 4);
    EXPECT_EQ(QFile::symLinkTarget(link), path);
    EXPECT_EQ(allIn(folder.path()), QStringList({"Song.wav", "link.wav"}));
}

TEST(Files, NamesInAnOldEncodingAreFound) {
    const QTemporaryDir folder;
    const QByteArray old = QFile::encodeName(folder.path()) + "/Caf\xe9";
    ASSERT_EQ(mkdir(old, 0700), 0);
    ASSERT_GE(OpenFile(open(old + "/M\xfcnchen.wav", O_WRONLY | O_CREAT, 0600)), 0);
    const QString shown = folder.filePath("Caf\uFFFD");
    ASSERT_TRUE(writeFile(shown + "/M\uFFFDnchen.wav", "new"));
    ASSERT_TRUE(writeFile(shown + "/another", ""));
    EXPECT_EQ(*readFile(shown + "/M\uFFFDnchen.wav"), "new");
    std::vector<std::string> names;
    for (const auto &entry : std::filesystem::recursive_directory_iterator(folder.path().toStdString()))
        names.push_back(entry.path().filename());
    EXPECT_THAT(names, testing::UnorderedElementsAre("Caf\xe9", "M\xfcnchen.wav", "another"));
    ASSERT_GE(OpenFile(open(old + "/M\xf6nchen.wav", O_WRONLY | O_CREAT, 0600)), 0);
    EXPECT_FALSE(readFile(shown + "/M\uFFFDnchen.wav")) << "both names look like that";
    // QTemporaryDir can't remove this name.
    std::filesystem::remove_all(old.toStdString());
}

TEST(Files, AFullDiskLeavesTheOldContentWholeAndSaysSo) {
    const QTemporaryDir folder;
    withOwnMounts([&] {
        mountDisk(folder.path(), "size=64k");
        const QString path = folder.filePath("Song.wav");
        ASSERT_TRUE(writeFile(path, "old"));

        const Result<> written = writeFile(path, QByteArray(100'000, 'x'));

        ASSERT_FALSE(written);
        EXPECT_EQ(written.error().text, "Disk full.");
        EXPECT_EQ(*readFile(path), "old");
        EXPECT_EQ(allIn(folder.path()), QStringList("Song.wav"));
    });
}

TEST(Files, AReplacementCountsOnlyWhenItIsCommitted) {
    const QTemporaryDir folder;
    // The name is as long as names may be.
    const QString path = folder.filePath(QString(83, QChar(0x2665)) + ".wav");
    ASSERT_TRUE(writeFile(path, "old"));
    {
        const auto dropped = FileReplacement::begin(path);
        ASSERT_TRUE(dropped);
        EXPECT_TRUE(dropped->path().endsWith(".wav"));
        QFile file(dropped->path());
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write("half");
    }
    EXPECT_EQ(*readFile(path), "old");
    EXPECT_EQ(allIn(folder.path()).size(), 1);
}

/// Makes the system refuse to this thread what GNOME's network folders refuse: opening an existing file for
/// reading and writing.
void refuseReadingAndWriting() {
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_openat, 0, 4),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[2])),
        BPF_STMT(BPF_ALU | BPF_AND | BPF_K, O_ACCMODE | O_CREAT),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, O_RDWR, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EOPNOTSUPP),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog program = {std::size(rules), rules};
    ASSERT_EQ(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
    ASSERT_EQ(prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program), 0);
}

TEST(Files, NetworkFoldersGetTheNewContentWhenItIsComplete) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("Song.wav");
    ASSERT_TRUE(writeFile(path, "old"));
    std::optional<FileReplacement> replacement;
    std::thread([&] {
        refuseReadingAndWriting();
        replacement.emplace(std::move(*FileReplacement::begin(path)));
    }).join();
    EXPECT_NE(QFileInfo(replacement->path()).path(), folder.path());
    EXPECT_TRUE(replacement->path().endsWith(".wav"));
    ASSERT_TRUE(writeFile(replacement->path(), "new"));

    ASSERT_TRUE(replacement->commit());

    EXPECT_EQ(*readFile(path), "new");
    EXPECT_EQ(allIn(folder.path()), QStringList("Song.wav"));
}

TEST(Files, WhatIsRemovedLeadsToNoOtherFolder) {
    const QTemporaryDir folder, home;
    ASSERT_TRUE(writeFile(home.filePath("diary"), "old"));
    for (const char *link : {"", "/inside"}) {
        const auto dropped = FileReplacement::beginIn(folder.path(), "Songs");
        ASSERT_TRUE(*link == 0 || QDir().mkdir(dropped->folder()));
        ASSERT_TRUE(QFile::link(home.path(), dropped->folder() + link));
    }
    EXPECT_EQ(allIn(folder.path()), QStringList());
    EXPECT_EQ(*readFile(home.filePath("diary")), "old");
}

TEST(Files, TheNextStartRemovesWhatAKilledProgramWasWriting) {
    const QTemporaryDir folder;
    const pid_t child = fork();
    if (child == 0) {
        const auto left = FileReplacement::begin(folder.filePath("Song.wav"));
        const bool isMade = left && QDir().mkdir(left->folder()) && writeFile(left->folder() + "/a", "a");
        raise(isMade ? SIGKILL : SIGABRT);
    }
    waitpid(child, nullptr, 0);
    ASSERT_EQ(allIn(folder.path()).size(), 2);

    const auto stillWritten = FileReplacement::begin(folder.filePath("Song.wav"));
    ASSERT_TRUE(writeFile(folder.filePath("done"), "done"));
    removeUnfinished();
    EXPECT_THAT(allIn(folder.path()),
                testing::UnorderedElementsAre("done", QFileInfo(stillWritten->path()).fileName()));
    EXPECT_EQ(QDir(*temporaryFolder()).entryList({"Unfinished-*"}, QDir::Files | QDir::System).size(), 1);
}

TEST(Files, ALaterStartRemovesWhatWasBeingWrittenOnADiskThatWasPulledOut) {
    const QTemporaryDir folder;
    const QString disk = folder.filePath("disk"), away = folder.filePath("away");
    ASSERT_TRUE(QDir().mkdir(disk));
    {
        const auto unfinished = FileReplacement::beginIn(disk, "Song.wav");
        ASSERT_TRUE(unfinished && QDir().rename(disk, away));
    }
    ASSERT_TRUE(QDir().rename(away, disk));
    removeUnfinished();
    EXPECT_EQ(allIn(disk), QStringList());
}

TEST(Files, OnlyFilesAreReadAndReplacedAndLinksLeadToThem) {
    const QTemporaryDir folder;
    const QString pipe = folder.filePath("pipe"), link = folder.filePath("link");
    ASSERT_EQ(mkfifo(QFile::encodeName(pipe), 0600), 0);
    EXPECT_EQ(writeFile(pipe, "text").error().text, "This is not a file.");
    EXPECT_EQ(readFile(pipe).error().text, "This is not a file.");
    EXPECT_FALSE(writeFile(folder.path(), "text"));
    const QString film = folder.filePath("film");
    ASSERT_TRUE(writeFile(film, "") && QFile::resize(film, 1 << 28));
    EXPECT_EQ(readFile(film).error().text, "The file is too large.");
    ASSERT_TRUE(QFile::remove(film));

    ASSERT_TRUE(QFile::link("another", link) && QFile::link("missing", folder.filePath("another")));
    ASSERT_TRUE(writeFile(link, "text"));
    EXPECT_EQ(*readFile(folder.filePath("missing")), "text");
    EXPECT_EQ(allIn(folder.path()), QStringList({"another", "link", "missing", "pipe"}));
}

TEST(Files, LinksOfOthersInASharedFolderLeadNowhere) {
    constexpr uid_t Stranger = 12345;
    const uid_t self = geteuid();
    if (self != 0)
        GTEST_SKIP() << "Only root can lay links for somebody else.";
    const struct {
        mode_t folder;
        uid_t folderOwner, link, linkBehind;
        bool isFollowed;
    } cases[] = {{01777, self, Stranger, self, false}, {01777, self, self, Stranger, false},
                 {01777, self, self, self, true},      {01777, Stranger, Stranger, Stranger, true},
                 {0777, self, Stranger, self, true},   {01775, self, Stranger, self, true}};
    for (const auto &[mode, folderOwner, first, second, isFollowed] : cases) {
        const QTemporaryDir folder, home;
        const QByteArray link = QFile::encodeName(folder.filePath("link")), behind = link + "2";
        ASSERT_TRUE(writeFile(home.filePath("diary"), "old"));
        ASSERT_EQ(symlink(behind, link), 0);
        ASSERT_EQ(symlink(QFile::encodeName(home.filePath("diary")), behind), 0);
        ASSERT_EQ(lchown(link, first, 0) + lchown(behind, second, 0), 0);
        ASSERT_EQ(chown(QFile::encodeName(folder.path()), folderOwner, 0), 0);
        ASSERT_EQ(chmod(QFile::encodeName(folder.path()), mode), 0);
        EXPECT_EQ(writeFile(folder.filePath("link"), "new").has_value(), isFollowed);
        EXPECT_EQ(*readFile(home.filePath("diary")), isFollowed ? "new" : "old");
    }
}

TEST(Files, ALockKeepsOthersAwayWhereTheyHearOfIt) {
    const QTemporaryDir folder;
    withOwnMounts([&] {
        const QString disk = folder.filePath("disk"), server = folder.filePath("server");
        mountDisk(disk);
        ASSERT_TRUE(QDir().mkpath(server));
        ASSERT_EQ(mount("me@server:/home", QFile::encodeName(server), "tmpfs", 0, ""), 0);
        ASSERT_TRUE(writeFile(disk + "/file", "") && writeFile(server + "/file", ""));
        {
            const OpenFile lock = lockFile(disk + "/file", WhenFree);
            EXPECT_GE(lock, 0);
            EXPECT_LT(lockFile(disk + "/file", IfFree), 0);
        }
        EXPECT_GE(lockFile(disk + "/file", IfFree), 0);
        EXPECT_LT(lockFile(server + "/file", IfFree), 0);
    });
}

TEST(Files, AnyTextGivesANameThatTheDiskTakes) {
    const QString text = QString("A/B: \"Who?\" <1|2>\\*") + QChar::Null;
    const QTemporaryDir folder;
    const QString name = fileNameFor(text, folder.path());
    EXPECT_EQ(name, "A-B: \"Who?\" <1|2>\\*");
    EXPECT_TRUE(writeFile(folder.filePath(name), ""));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList(name));
    EXPECT_EQ(fileNameFor(text, folder.filePath("missing")), "A-B- -Who-- -1-2---")
        << "as a memory card has it";
}

TEST(Files, APrivateFileTakesNoNameThatIsInUse) {
    const QTemporaryDir folder;
    ASSERT_TRUE(writeFile(folder.filePath("1"), "somebody's"));
    ASSERT_TRUE(QFile::link("/nowhere", folder.filePath("2")));
    int number = 0;
    const auto next = [&] { return folder.filePath(QString::number(++number)); };

    EXPECT_EQ(*createPrivateFile(next), folder.filePath("3"));
    EXPECT_EQ(modeOf(folder.filePath("3")), 0600);
    EXPECT_EQ(*readFile(folder.filePath("1")), "somebody's");
}

} // namespace
