#include "app/radio/QMStreamsPrefsPanel.h"

#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/inputs/QMDeviceDescription.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Hands.h"
#include "tests/support/Judge.h"
#include "tests/support/WebServer.h"

#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMimeData>
#include <QPushButton>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTreeView>
#include <algorithm>
#include <optional>

namespace {

class StreamsPanel : public testing::Test {
protected:
    StreamsPanel() {
        if (QMSoundFormatManager::sharedInstance().allFormats().empty())
            loadPlugs();
        QDir().mkpath(QFileInfo(directoryCopy()).path());
        QByteArray entries;
        for (const char *name : {"Ant", "Bee", "Cow", "Dog"})
            entries += QByteArray("<entry><genre>Animals</genre><server_name>") + name +
                       "</server_name><listen_url>http://127.0.0.1:1/</listen_url><bitrate>64</bitrate>"
                       "<server_type>audio/mpeg</server_type></entry>";
        EXPECT_TRUE(platform::writeFile(directoryCopy(), "<directory>" + entries + "</directory>"));
        open();
        EXPECT_TRUE(comesTrue([&] { return tree()->model()->rowCount(tree()->model()->index(0, 0)) == 1; }));
    }
    ~StreamsPanel() override {
        panel.reset();
        for (const char *key : {"QMPersonalStations", "QMFavoriteStreams", "QMStreamGenres"})
            platform::UserDefaults::standard().setValue(key, {});
    }

    void open() {
        panel.emplace();
        activate(*panel);
        panel->didSelect();
    }
    static QString directoryCopy() {
        return QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/Stations.xml";
    }
    QTreeView *tree() const { return panel->findChild<QTreeView *>("stations"); }
    QListWidget *favorites() const { return panel->findChild<QListWidget *>("favorites"); }
    QPushButton *button(const char *name) const { return panel->findChild<QPushButton *>(name); }
    /// Lets sound pass until a condition comes true. Returns false if it never does.
    template <class Condition> bool happens(const Condition &condition) {
        return comesTrue([&] {
            devices.run(0.05);
            return condition();
        });
    }

    FakeDevices devices;
    std::optional<QMStreamsPrefsPanel> panel;
};

QStringList favoriteInputs() {
    QStringList names;
    for (const QMDeviceDescription &device : deviceList(QMChannelMap::Input))
        if (device.text("device") == "Internet Stream")
            names << device.text("source");
    return names;
}

TEST_F(StreamsPanel, KeepsAStationThatWasTested) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.mp3");
    outputOf("sox",
             {"-V1", "-n", "-r", "44100", "-c", "2", folder.filePath("a.wav"), "synth", "3", "sine", "440"});
    outputOf("lame", {"--quiet", "-b", "128", folder.filePath("a.wav"), path});
    const WebServer server({{"/",
                             {.content = *platform::readFile(path),
                              .headers = {"icy-name: The <b>Harbour</b>", "icy-genre: Shanties"},
                              .endless = true}}});
    click(&*panel, "Add...");
    QWidget *sheet = dialogInFront();
    ASSERT_TRUE(sheet);
    type(server.url("/").toString().remove("http://"));
    click(sheet, "OK"); // begins the test of the address
    ASSERT_NE(dialogInFront(), sheet);
    click(dialogInFront(), "OK");
    const auto *type = sheet->findChild<QLabel *>("type");
    EXPECT_TRUE(happens([&] { return type->text() == "Mp3 (128k)"; })) << type->text().toStdString();
    EXPECT_EQ(sheet->findChild<QLineEdit *>("name")->text(), "The <b>Harbour</b>");
    EXPECT_EQ(sheet->findChild<QComboBox *>("genre")->currentText(), "Shanties");
    click(sheet, "OK");
    EXPECT_FALSE(dialogInFront());
    EXPECT_EQ(devices.users("speaker"), 0);
    EXPECT_EQ(tree()->currentIndex().data(), "The <b>Harbour</b>");
    EXPECT_EQ(tree()->currentIndex().parent().data(), "Shanties");

    click(button("addToFavorites"));
    click(button("addToFavorites"));
    EXPECT_EQ(favoriteInputs(), QStringList("The <b>Harbour</b>"));

    click(button("play"));
    EXPECT_EQ(button("play")->text(), "Stop");
    EXPECT_TRUE(happens([&] {
        const std::vector<float> &played = devices.played("speaker", 0);
        return std::ranges::any_of(played, [](float sample) { return sample > 0.5F; });
    }));
    panel->didUnselect();
    EXPECT_EQ(button("play")->text(), "Play");
    EXPECT_EQ(devices.users("speaker"), 0);

    click(button("remove"));
    EXPECT_EQ(tree()->model()->rowCount(), 1);
    favorites()->setCurrentRow(0);
    QTest::keyClick(favorites(), Qt::Key_Delete);
    EXPECT_EQ(favoriteInputs(), QStringList());
}

TEST_F(StreamsPanel, FindsStationsAndTellsWhyOneIsSilent) {
    const QModelIndex directory = tree()->model()->index(0, 0);
    type(panel->findChild<QLineEdit *>("search"), "COW");
    EXPECT_TRUE(comesTrue([&] { return tree()->currentIndex().data() == "Cow"; }));
    EXPECT_TRUE(tree()->isExpanded(directory));
    EXPECT_TRUE(button("addToFavorites")->isEnabled());
    EXPECT_FALSE(button("remove")->isEnabled());
    type("b");
    EXPECT_TRUE(comesTrue([&] { return tree()->currentIndex().data() == "Bee"; }));

    const std::unique_ptr<QMimeData> dragged(tree()->model()->mimeData({tree()->currentIndex()}));
    EXPECT_TRUE(favorites()->model()->dropMimeData(dragged.get(), Qt::CopyAction, 0, 0, {}));
    EXPECT_EQ(favoriteInputs(), QStringList("Bee"));
    favorites()->setCurrentRow(0);
    click(button("remove"));
    EXPECT_EQ(favoriteInputs(), QStringList());

    type(panel->findChild<QLineEdit *>("search"), "dog", Qt::Key_Return); // plays the station that was found
    EXPECT_TRUE(happens([] { return dialogInFront() != nullptr; }));
    EXPECT_EQ(button("play")->text(), "Play");
    click(dialogInFront(), "OK");
    type(panel->findChild<QLineEdit *>("search"), "", Qt::Key_Backspace);
    EXPECT_TRUE(comesTrue([&] { return !tree()->isExpanded(directory); }));
}

TEST_F(StreamsPanel, TellsThatTheDirectoryCantBeReached) {
    ASSERT_TRUE(QFile::remove(directoryCopy()));
    qputenv("http_proxy", "http://127.0.0.1:1");
    open();
    EXPECT_TRUE(comesTrue([] { return dialogInFront() != nullptr; }));
    click(dialogInFront(), "OK");
    const QModelIndex directory = tree()->model()->index(0, 0);
    EXPECT_FALSE(directory.data(Qt::ToolTipRole).toString().isEmpty());
    tree()->setCurrentIndex(directory);
    click(button("play"));
    EXPECT_TRUE(comesTrue([] { return dialogInFront() != nullptr; }));
    click(dialogInFront(), "OK");
    qunsetenv("http_proxy");
}

} // namespace
