#include "app/recording/QMSoundRecorder.h"
#include "app/recording/QMSoundRecorderDocument.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/roads/Roads.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Judge.h"
#include "tests/support/WebServer.h"

#include <QLineEdit>
#include <QPushButton>
#include <QStandardPaths>
#include <QTableView>

/// The stored directory of stations, so that the test doesn't ask the real one.
static constexpr char Directory[] =
    "<directory><entry><genre>Animals</genre><server_name>Ant</server_name><bitrate>64</bitrate>"
    "<listen_url>http://127.0.0.1:1/</listen_url><server_type>audio/mpeg</server_type></entry></directory>";

/// Lets sound pass until a condition comes true. Returns false if it never does.
template <class Condition> static bool happens(FakeDevices &devices, const Condition &condition) {
    return comesTrue([&] {
        devices.run(0.05);
        return condition();
    });
}

TEST_F(Roads, RecordAStationOfOnesOwn) {
    const QString directory = QStandardPaths::writableLocation(QStandardPaths::CacheLocation);
    QDir().mkpath(directory);
    ASSERT_TRUE(platform::writeFile(directory + "/Stations.xml", Directory));
    outputOf("sox", {"-V1", "-n", "-r", "44100", "-c", "2", path("a.wav"), "synth", "3", "sine", "440"});
    outputOf("lame", {"--quiet", "-b", "128", path("a.wav"), path("a.mp3")});
    const WebServer server({{"/live",
                             {.content = *platform::readFile(path("a.mp3")),
                              .headers = {"icy-name: The Harbour", "icy-genre: Shanties"},
                              .endless = true}}});
    QWidget *preferences = opened("Edit", "Preferences...");
    click(preferences, "Streams");
    click(preferences, "Add...");
    QWidget *sheet = dialogInFront();
    ASSERT_TRUE(sheet);
    type(sheet->findChild<QLineEdit *>("url"), server.url("/live").toString());
    click(sheet, "Test");
    const auto *name = sheet->findChild<QLineEdit *>("name");
    ASSERT_TRUE(happens(devices, [&] { return name->text() == "The Harbour"; }));
    click(sheet, "OK");
    click(preferences, "Add to Favorites");
    preferences->close();

    activate(*_document->window());
    QWidget *recorder = opened("Playback", "Record to New File...");
    click(recorder, "Source");
    auto *inputs = recorder->findChild<QTableView *>();
    ASSERT_TRUE(inputs);
    const QModelIndexList found = inputs->model()->match(inputs->model()->index(0, 0), Qt::DisplayRole,
                                                         "The Harbour", 1, Qt::MatchContains);
    ASSERT_FALSE(found.empty());
    QTest::mouseClick(inputs->viewport(), Qt::LeftButton, {}, inputs->visualRect(found.front()).center());
    const auto press = [&](const char *name) { click(recorder->findChild<QPushButton *>(name)); };
    press("record");
    const auto recording =
        std::dynamic_pointer_cast<QMSoundRecorderDocument>(Documents::shared().all().back());
    ASSERT_TRUE(recording);
    ASSERT_TRUE(happens(devices, [&] { return recording->recorder().currentLength() > 44100; }));
    press("stop");
    press("open");
    std::shared_ptr<QMSoundDocument> recorded;
    ASSERT_TRUE(happens(devices, [&] {
        recorded = std::dynamic_pointer_cast<QMSoundDocument>(Documents::shared().all().back());
        return recorded && recorded != _document;
    }));
    EXPECT_GT(recorded->length(), 44100 / 2);
}
