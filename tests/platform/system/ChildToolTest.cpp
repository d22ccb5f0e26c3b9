#include "platform/system/ChildTool.h"

#include "platform/events/Threads.h"
#include "platform/system/Files.h"
#include "tests/support/CommaLocale.h"

#include <QCoreApplication>
#include <QFile>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <csignal>
#include <gmock/gmock.h>
#include <poll.h>
#include <sys/stat.h>

extern "C" { // the header declares this itself only since Debian 12.12
#include <sys/pidfd.h>
}

using namespace platform;
using testing::AllOf;
using testing::HasSubstr;
using Tool = std::unique_ptr<ChildTool>;

namespace {

Tool shell(const QString &script, ChildTool::Output output = ChildTool::Output::Words,
           const ChildTool::Cancelled &cancelled = {}) {
    Result<Tool> tool = ChildTool::start("/bin/sh", {"-c", script}, output, cancelled);
    EXPECT_TRUE(tool);
    return std::move(*tool);
}

QByteArray allOf(ChildTool &tool) {
    QByteArray bytes(1 << 20, Qt::Uninitialized);
    bytes.truncate(tool.read(bytes.data(), bytes.size()).value());
    return bytes;
}

TEST(ChildTool, TakesAndGivesMoreThanAPipeHolds) {
    const Tool tool = shell("tr a-y b-z", ChildTool::Output::Bytes);
    const QByteArray bytes(1'000'000, 'm');
    Completion written;
    async([&] {
        EXPECT_TRUE(tool->write(bytes.constData(), bytes.size()));
        tool->closeInput();
        written.finish();
    });
    EXPECT_TRUE(allOf(*tool) == QByteArray(1'000'000, 'n'));
    written.wait();
    EXPECT_TRUE(tool->finish());
}

TEST(ChildTool, ListensToWhatItTells) {
    const Tool tool = shell("head -c 500000 /dev/zero | tr '\\0' x >&2; head -c 500000 /dev/zero; cat");
    ASSERT_TRUE(tool->write("end", 3));
    ASSERT_TRUE(tool->finish());
    EXPECT_EQ(tool->words().size(), 1'000'003);
    EXPECT_TRUE(tool->words().endsWith("end"));
}

TEST(ChildTool, WritesFilesInFoldersWithAnyName) {
    const QTemporaryDir folder;
    const QByteArray place = folder.path().toUtf8() + "/\xFC";
    ASSERT_EQ(mkdir(place, 0700), 0);
    const auto tool =
        ChildTool::start("/bin/touch", {QFile::decodeName(place) + "/new"}, ChildTool::Output::Words);
    EXPECT_TRUE(tool && (*tool)->finish());
    EXPECT_EQ(unlink(place + "/new"), 0);
    EXPECT_EQ(rmdir(place), 0); // QTemporaryDir can't remove this name
}

TEST(ChildTool, FailsAsTheToolDoes) {
    const Tool tool = shell("echo start; printf '1%%\\r2%%\\r\\nkein Plätz \\n\\n' >&2; exit 3");
    const Result<> finished = tool->finish();
    ASSERT_FALSE(finished);
    EXPECT_EQ(finished.error().text, "sh failed with result 3.\nkein Plätz");

    const Tool killed = shell("kill -9 $$");
    EXPECT_FALSE(killed->finish());

    const QByteArray bytes(1'000'000, 'm');
    const Tool full = shell("head -c 10; echo full >&2; exit 5");
    const Result<> written = full->write(bytes.constData(), bytes.size());
    ASSERT_FALSE(written);
    EXPECT_THAT(written.error().text.toStdString(), AllOf(HasSubstr("5"), HasSubstr("full")));
    EXPECT_FALSE(shell("exit 0")->write(bytes.constData(), bytes.size()));

    EXPECT_FALSE(ChildTool::start("/missing", {}, ChildTool::Output::Words));
}

/// A program that writes into a pipe without a reader must end by a signal, as in any shell.
TEST(ChildTool, BeginsWithTheUsualSignals) {
    const Tool tool = shell("(yes; echo $? >&2) | head -n 1");
    EXPECT_TRUE(tool->finish());
    EXPECT_TRUE(tool->words().contains(QString::number(128 + SIGPIPE))) << tool->words().toStdString();
}

TEST(ChildTool, EndsWhileOthersRun) {
    const Tool first = shell("cat"), second = shell("cat");
    EXPECT_TRUE(first->finish());
    EXPECT_TRUE(second->finish());
}

TEST(ChildTool, EndsWithWhatItHasStarted) {
    const char *const endings[] = {"wait", "exit 0"};
    for (const QString ending : endings) {
        Tool tool = shell("sleep 1000 & printf '%8d' $!; " + ending, ChildTool::Output::Bytes);
        char number[8];
        ASSERT_EQ(tool->read(number, sizeof number), 8);
        const OpenFile left(pidfd_open(QByteArray(number, 8).trimmed().toInt(), 0));
        ASSERT_GE(left, 0);
        if (ending != "wait")
            EXPECT_TRUE(tool->finish());
        tool.reset();
        pollfd ended = {left, POLLIN, 0};
        EXPECT_EQ(poll(&ended, 1, 10'000), 1);
    }
}

TEST(ChildTool, EndsWhenTheEditorIsKilled) {
    const QString asEditor = "as-editor";
    // The second process runs this part until it is killed.
    if (QCoreApplication::arguments().contains(asEditor)) {
        const Tool tool = shell("sleep 1000 & echo \"<$!>\"; wait");
        while (!tool->words().contains('>'))
            usleep(1000);
        write(STDOUT_FILENO, tool->words().toUtf8().constData(), size_t(tool->words().size()));
        EXPECT_TRUE(tool->finish());
        return;
    }
    Result<Tool> editor = ChildTool::start(QCoreApplication::applicationFilePath(),
                                           {"--gtest_filter=ChildTool.EndsWhenTheEditorIsKilled", asEditor},
                                           ChildTool::Output::Words);
    ASSERT_TRUE(editor);
    while (!(*editor)->words().contains('>'))
        usleep(1000);
    const QString number = (*editor)->words().section('<', 1).section('>', 0, 0);
    const OpenFile left(pidfd_open(number.toInt(), 0));
    ASSERT_GE(left, 0);
    // Kills the editor, but not the tool, which runs in a process group of its own.
    *editor = {};
    pollfd ended = {left, POLLIN, 0};
    EXPECT_EQ(poll(&ended, 1, 10'000), 1);
}

TEST(ChildTool, CanBeCancelledWheneverItWaits) {
    const auto cancelled = [] { return true; };
    const QByteArray bytes(1'000'000, 'm');
    char byte;
    EXPECT_TRUE(
        shell("sleep 1000", {}, cancelled)->write(bytes.constData(), bytes.size()).error().isCancelled());
    EXPECT_TRUE(
        shell("sleep 1000", ChildTool::Output::Bytes, cancelled)->read(&byte, 1).error().isCancelled());
    EXPECT_TRUE(shell("sleep 1000", {}, cancelled)->finish().error().isCancelled());
}

TEST(ChildTool, SpeaksNoOtherLanguage) {
    const CommaLocale german;
    const Result<Tool> tool = ChildTool::start("/usr/bin/printf", {"%.1f %s", "1.5", "Jürgen's \"$HOME\""},
                                               ChildTool::Output::Words);
    ASSERT_TRUE(tool);
    EXPECT_TRUE((*tool)->finish());
    EXPECT_EQ((*tool)->words(), "1.5 Jürgen's \"$HOME\"");
}

TEST(ChildTool, LiesInItsFolderOrOnThePath) {
    const QTemporaryDir folder;
    EXPECT_EQ(ChildTool::find("true", folder.path()), QStandardPaths::findExecutable("true"));
    const QString own = folder.filePath("true");
    ASSERT_TRUE(writeFile(own, "#!/bin/sh\n"));
    ASSERT_TRUE(QFile::setPermissions(own, QFile::ReadOwner | QFile::ExeOwner));
    EXPECT_EQ(ChildTool::find("true", folder.path()), own);
    EXPECT_EQ(ChildTool::find("no-such-tool").error().text, "The tool no-such-tool was not found.");
    EXPECT_EQ(ChildTool::find("no-such-tool", {}, "tools").error().text,
              "The tool no-such-tool was not found. Install the package \"tools\".");
}

} // namespace
