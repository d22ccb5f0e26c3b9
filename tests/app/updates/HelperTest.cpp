#include "platform/system/UserDefaults.h"
#include "tests/app/updates/NewProgram.h"
#include "tests/support/ComesTrue.h"

#include <QCoreApplication>
#include <QStandardPaths>
#include <QTemporaryDir>

using platform::readFile;

namespace {

class UpdateHelper : public testing::Test {
protected:
    UpdateHelper() {
        _editor.start("sleep", {"100"});
        EXPECT_TRUE(_editor.waitForStarted());
        _process = QString::number(_editor.processId());
    }
    ~UpdateHelper() override { endEditor(); }

    QString path(const QString &name) const { return _folder.filePath(name); }

    /// Starts the helper, and returns its exit code once it watches the editor.
    int start(const QString &newProgram, const QString &then) {
        return QProcess::execute(QCoreApplication::applicationDirPath() + "/../bin/velmora-updater",
                                 {_process, path("old"), newProgram, then});
    }
    void endEditor() {
        _editor.kill();
        _editor.waitForFinished();
    }
    bool becomes(const QString &file, const QByteArray &content) const {
        return comesTrue([&] { return readFile(path(file)).value_or(QByteArray()) == content; });
    }

    const QTemporaryDir _folder;
    QProcess _editor;
    QString _process;
};

} // namespace

TEST_F(UpdateHelper, ReplacesAProgramThatHasEnded) {
    makeProgram(path("old"), "3.0", "");
    const QString next = makeProgram(path("new"), "3.1", "");
    ASSERT_EQ(start(next, "restart"), 0);
    EXPECT_EQ(readFile(path("old/version")), "3.0\n");
    endEditor();
    EXPECT_TRUE(becomes("started", "3.1\n"));
    EXPECT_TRUE(becomes("old/version", "3.1\n"));
    EXPECT_TRUE(comesTrue([&] { return !QFile::exists(next); })); // moved to the trash
}

TEST_F(UpdateHelper, GoesBackWhenTheNewOneDoesNotStart) {
    makeProgram(path("old"), "3.0", "");
    const QString next = makeProgram(path("new"), "3.1", "");
    ASSERT_TRUE(QFile::remove(next + "/bin/velmora-pro"));
    ASSERT_EQ(start(next, "restart"), 0);
    endEditor();
    EXPECT_TRUE(becomes("started", "3.0\n"));
    EXPECT_EQ(readFile(path("old/version")), "3.0\n");
    auto &defaults = platform::UserDefaults::standard();
    EXPECT_TRUE(comesTrue([&] {
        (void)defaults.synchronize();
        return !defaults.string("QMInstallFailure").isEmpty();
    }));
    defaults.setValue("QMInstallFailure", {});
}

TEST_F(UpdateHelper, SaysWhenItCanNotWatch) {
    endEditor();
    EXPECT_NE(start(path("new"), "end"), 0);
}
