#include "tests/app/shell/Note.h"

#include <QDir>
#include <gmock/gmock.h>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::IsEmpty;

static QStringList openNames() {
    QStringList names;
    for (const auto &document : Documents::shared().all())
        names += document->displayName();
    return names;
}

static void closeAll() {
    for (const auto &document : std::vector(Documents::shared().all()))
        document->close();
}

static void openNotes() {
    static bool known = false;
    if (!std::exchange(known, true))
        Documents::shared().addOpener(
            [](const QString &path) { return path.endsWith(".txt") ? Note::make(path) : nullptr; });
}

TEST(Documents, GiveEachUntitledOneANameOfItsOwn) {
    const auto first = Note::make();
    Note::make();
    EXPECT_THAT(openNames(), ElementsAre("Untitled", "Untitled 2"));
    first->close();
    Note::make();
    EXPECT_THAT(openNames(), ElementsAre("Untitled 2", "Untitled"));
    closeAll();
}

TEST(Documents, OpenAFolderWithAllInItWhereverLinksLead) {
    openNotes();
    // File names with numbers aren't sorted by them in the locale "C".
    QLocale::setDefault(QLocale("en_US"));
    const QTemporaryDir folder;
    QDir(folder.path()).mkpath("inside");
    for (const char *name : {"note 10.txt", "note 9.txt", "picture.png", "inside/deep.txt"})
        ASSERT_TRUE(platform::writeFile(folder.filePath(name), "text"));
    const QByteArray old = QFile::encodeName(folder.path()) + "/J\xF3n"; // in Latin-1
    ASSERT_EQ(mkdir(old, 0700), 0);
    ASSERT_EQ(mknod(old + "/caf\xE9.txt", S_IFREG | 0600, 0), 0);
    ASSERT_TRUE(QFile::link(folder.path(), folder.filePath("inside/up")));
    ASSERT_TRUE(QFile::link(folder.filePath("note 9.txt"), folder.filePath("z.txt")));

    Documents::shared().open({folder.path()});
    EXPECT_TRUE(comesTrue([] { return Documents::shared().all().size() == 4; }));
    Documents::shared().open({folder.filePath("picture.png")});
    EXPECT_EQ(answer("OK"), "“picture.png” can't be opened.");
    EXPECT_THAT(openNames(), ElementsAre("deep.txt", "caf\uFFFD.txt", "note 9.txt", "note 10.txt"));

    const auto isInFront = [](const QString &name) {
        return comesTrue([&] { return Documents::shared().current()->displayName() == name; });
    };
    Documents::shared().all()[0]->showWindow();
    EXPECT_TRUE(isInFront("deep.txt"));
    Documents::shared().open({folder.filePath("inside/up/note 9.txt")});
    EXPECT_TRUE(isInFront("note 9.txt"));
    EXPECT_EQ(Documents::shared().all().size(), 4) << "it was open";
    closeAll();
    platform::removeFolder(folder.path()); // QTemporaryDir leaves names in Latin-1
}

/// Nobody writes into the pipe, so reading it would never end.
TEST(Documents, OpenNoPipes) {
    openNotes();
    const QTemporaryDir folder;
    const QString pipe = folder.filePath("pipe.txt");
    ASSERT_EQ(mkfifo(QFile::encodeName(pipe), 0600), 0);
    Documents::shared().open({pipe});
    EXPECT_EQ(answer("OK"), "“pipe.txt” can't be opened.");
    EXPECT_THAT(openNames(), IsEmpty());
}

TEST(Documents, StayOpenTogetherUntilTheUserHasDecidedAboutEach) {
    Note::make();
    const auto first = Note::make();
    const auto second = Note::make();
    first->write("text");
    second->write("text");
    QStringList answers;
    const auto leave = [&] {
        Documents::shared().closeAll([&](bool closed) { answers += closed ? "closed" : "open"; });
    };
    leave();
    EXPECT_EQ(answer("Don't Save"), "Do you want to save the changes made to “Untitled 2”?");
    EXPECT_EQ(answer("Cancel"), "Do you want to save the changes made to “Untitled 3”?");
    EXPECT_TRUE(comesTrue([&] { return !answers.isEmpty(); }));
    EXPECT_THAT(openNames(), ElementsAre("Untitled", "Untitled 2", "Untitled 3"));

    leave();
    answer("Don't Save");
    first->write("more"); // edits the first document while the second one asks
    answer("Don't Save");
    EXPECT_EQ(answer("Don't Save"), "Do you want to save the changes made to “Untitled 2”?");
    EXPECT_TRUE(comesTrue([&] { return answers.size() == 2; }));
    EXPECT_THAT(answers, ElementsAre("open", "closed"));
    EXPECT_THAT(openNames(), IsEmpty());
}
