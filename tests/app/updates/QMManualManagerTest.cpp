#include "app/updates/QMManualManager.h"

#include "platform/base/PropertyList.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/WebServer.h"

#include <QApplication>
#include <QDesktopServices>
#include <QDir>
#include <QMessageBox>
#include <QPushButton>
#include <QStandardPaths>
#include <QTextBrowser>
#include <gtest/gtest.h>

using platform::readFile;
using platform::UserDefaults;

namespace {

class Manual : public testing::Test {
protected:
    Manual() {
        QDir(folder).removeRecursively();
        // Hides the programs of this machine.
        qputenv("XDG_DATA_DIRS", folder.toUtf8());
        setViewer("application/pdf");
        QDesktopServices::setUrlHandler("file", &viewer, "setSource");
    }
    ~Manual() override {
        QDesktopServices::unsetUrlHandler("file");
        QDir(folder).removeRecursively();
        UserDefaults::standard().setValue("QMManualsURL", {});
    }

    void install(const QString &version, const QString &revision, const QByteArray &content) const {
        ASSERT_TRUE(QDir().mkpath(folder));
        const QVariantMap manual = {{"version", version}, {"revision", revision}};
        const auto list = platform::writePropertyList(QVariantMap{{"manual.pdf", manual}});
        ASSERT_TRUE(platform::writeFile(folder + "/manualInfo.plist", *list));
        ASSERT_TRUE(platform::writeFile(folder + "/manual.pdf", content));
    }

    /// Sets the type of files that the only installed program opens.
    static void setViewer(const QByteArray &type) {
        const QString programs = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
        ASSERT_TRUE(QDir().mkpath(programs));
        ASSERT_TRUE(
            platform::writeFile(programs + "/viewer.desktop", "[Desktop Entry]\nMimeType=" + type + ";\n"));
    }

    const QString folder =
        QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/VelmoraPro3";
    QTextBrowser viewer; ///< opens files in place of the desktop's viewer
};

QVariantMap offer(const WebServer &server, const char *path, const QString &version, const QString &revision,
                  int size) {
    return {
        {"version", version}, {"revision", revision}, {"size", size}, {"url", server.url(path).toString()}};
}

/// Presses the first button of the next alert and returns its text.
QString agree() {
    const auto alert = [] { return qobject_cast<QMessageBox *>(QApplication::activeModalWidget()); };
    EXPECT_TRUE(comesTrue(alert));
    const QString text = alert()->text();
    alert()->buttons().constFirst()->click();
    return text;
}

} // namespace

TEST_F(Manual, OpensTheNewestWithoutAServer) {
    const auto shown = [this] {
        QMManualManager::sharedInstance().showHelp();
        return viewer.source().toLocalFile().toStdString();
    };
    // The manual that came with the program.
    const std::string brought = shown();
    EXPECT_TRUE(brought.ends_with("/share/VelmoraPro3/manual.pdf"));
    install("3.0", "2", "%PDF- revised");
    EXPECT_EQ(shown(), (folder + "/manual.pdf").toStdString());
    ASSERT_TRUE(QFile::remove(folder + "/manual.pdf")); // the list of manuals remains, but the manual is gone
    EXPECT_EQ(shown(), brought);
}

TEST_F(Manual, SaysSoWhereNothingShowsItAndIsSilentUnasked) {
    install("3.0", "1", "%PDF- this");
    platform::CommandItem atFirstStart{.command = "showHelp:", .inMenu = false};
    auto &manager = QMManualManager::sharedInstance();
    EXPECT_TRUE(manager.validate(atFirstStart));
    setViewer("image/png");
    EXPECT_FALSE(manager.validate(atFirstStart));
    manager.showHelp();
    EXPECT_EQ(agree(), "The help file could not be opened");
}

/// Revision 10 is newer than 9, and a file that isn't a manual never replaces one.
TEST_F(Manual, TakesNewRevisionsOnly) {
    const struct {
        QByteArray content;
        QString revision;
        bool isOffered, isTaken, isEndless;
    } cases[] = {{"%PDF- revised", "10", true, true, false},
                 {"%PDF- old", "9", false, false, false},
                 {"<html>Log in to this network</html>", "10", true, false, false},
                 {"%PDF- and more of it, again and again", "10", true, false, true}};
    for (const auto &[content, revision, isOffered, isTaken, isEndless] : cases) {
        install("3.0", "9", "%PDF- this");
        const WebServer files({{"/manual", {.content = content, .endless = isEndless}}});
        const QVariantList offers = {offer(files, "/manual", "3.0", revision, int(content.size()))};
        const WebServer server({{"/list", {.content = *platform::writePropertyList(offers)}}});
        UserDefaults::standard().setValue("QMManualsURL", server.url("/list").toString());
        auto &manager = QMManualManager::sharedInstance();
        manager.checkForRevision();
        if (isOffered) {
            agree();
            if (isTaken)
                EXPECT_TRUE(comesTrue([&] { return !viewer.source().isEmpty(); }));
            else
                // Closes the message that the manual couldn't be installed.
                agree();
        } else {
            EXPECT_TRUE(comesTrue([&] { return !server.requests().empty(); }));
        }
        EXPECT_EQ(readFile(folder + "/manual.pdf"), isTaken ? content : QByteArray("%PDF- this"));
    }
}
