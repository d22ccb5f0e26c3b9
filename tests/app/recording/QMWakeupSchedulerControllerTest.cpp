#include "app/recording/planned/QMWakeupSchedulerController.h"
#include "platform/system/Files.h"
#include "platform/system/WakeupDates.h"
#include "tests/support/ComesTrue.h"

#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <algorithm>
#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Copies the helper into a folder of its own, beside a script in place of the editor that notes its
/// arguments.
class WakeUps : public Test {
protected:
    WakeUps() {
        const QString helper = QCoreApplication::applicationDirPath() + "/../bin/velmora-scheduler";
        EXPECT_TRUE(QFile::copy(helper, folder.filePath("velmora-scheduler")));
        EXPECT_TRUE(platform::writeFile(editor, QByteArray("#!/bin/sh\necho \"$@\" >>\"$0.log\"\n")));
        QFile::setPermissions(editor, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);
        // Keeps the helper apart from that of recordings that this program runs.
        qputenv("XDG_RUNTIME_DIR", QFile::encodeName(folder.path()));
    }
    ~WakeUps() override {
        EXPECT_TRUE(link.setWakeupDates({}));
        EXPECT_TRUE(comesTrue([&] { return !isHelperRunning(); }));
        qputenv("PATH", path);
        qputenv("XDG_RUNTIME_DIR", runtime);
    }

    bool isHelperRunning() const {
        const QStringList processes = QDir("/proc").entryList(QDir::Dirs);
        return std::ranges::any_of(processes, [&](const QString &process) {
            return QFile::symLinkTarget("/proc/" + process + "/exe") == folder.filePath("velmora-scheduler");
        });
    }
    static QString autostart() {
        const QDir folder(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
                          "/autostart");
        const QStringList files = folder.entryList(QDir::Files);
        return files.isEmpty() ? QString() : *platform::readFile(folder.filePath(files.front()));
    }
    QByteArray starts() const { return platform::readFile(editor + ".log").value_or(QByteArray()); }

    const QTemporaryDir folder{QDir::tempPath() + "/a $folder XXXXXX"};
    const QString editor = folder.filePath("velmora-pro");
    const QByteArray path = qgetenv("PATH"), runtime = qgetenv("XDG_RUNTIME_DIR");
    QMWakeupSchedulerController &link = QMWakeupSchedulerController::sharedInstance();
};

} // namespace

TEST_F(WakeUps, TheHelperStartsTheEditorInTimeAndWithEachLogin) {
    const QDateTime now = QDateTime::currentDateTimeUtc();
    ASSERT_TRUE(link.setWakeupDates({now.addDays(40)}));
    EXPECT_TRUE(comesTrue([&] { return isHelperRunning(); }));
    EXPECT_THAT(autostart().toStdString(), HasSubstr("/a \\\\$folder "));
    EXPECT_TRUE(autostart().contains("\nTryExec=" + folder.filePath("velmora-scheduler") + '\n'));
    EXPECT_EQ(starts(), "");

    // The helper that runs already takes the new dates.
    ASSERT_TRUE(link.setWakeupDates({now.addDays(40), now.addSecs(60)}));
    EXPECT_TRUE(comesTrue([&] { return starts() == "--hidden\n"; }));
    EXPECT_TRUE(isHelperRunning());

    ASSERT_TRUE(link.setWakeupDates({}));
    EXPECT_TRUE(comesTrue([&] { return !isHelperRunning(); }));
    EXPECT_EQ(autostart(), "");
}

TEST_F(WakeUps, AMissedRecordingStartsTheEditorOnce) {
    ASSERT_TRUE(link.setWakeupDates({QDateTime::currentDateTimeUtc().addSecs(-60)}));
    EXPECT_TRUE(comesTrue([&] { return starts() == "--hidden\n"; }));
    EXPECT_TRUE(comesTrue([&] { return !isHelperRunning(); }));
}
