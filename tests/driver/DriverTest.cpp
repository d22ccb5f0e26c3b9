#include "tests/driver/Driver.h"

#include "app/document/QMSoundDocument.h"
#include "app/shell/Plugs.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/dialogs/QMGenericModalController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/Settings.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"
#include "tests/driver/Lines.h"
#include "tests/support/Application.h"

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using platform::DictionarySettings;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

/// Creates the application with all features, like the driver.
std::unique_ptr<QCoreApplication> makeApplication(int &argc, char **argv) {
    auto application = std::make_unique<QMVelmoraApplication>(argc, argv);
    loadPlugs();
    return application;
}

/// Adds a line in the same way as features do.
static QString greet(Driver &, Words &words) { return "hello " + words.next("A name"); }
static const Lines lines = {{"greet NAME", "Says hello.", greet}};

namespace {

struct GoToForm : QMGenericModalController {
    GoToForm() : QMGenericModalController("GoToTimeWindow") {
        settings.setValues({{"location", 1LL}, {"double", 2LL}});
        connect(&settings, &DictionarySettings::changed, this, [this](const QString &key) {
            if (key == "location")
                settings.setValue("double", settings.value(key).toLongLong() * 2);
            else if (key == "double")
                settings.setValue("location", settings.value(key).toLongLong() / 2);
        });
        bindTo(&settings);
    }
    DictionarySettings settings;
};

/// Opens dialogs in all the ways in which features do.
struct Feature : platform::CommandTarget {
    Feature() {
        for (const char *command : {"waitInBackground:", "twoForms:"})
            QMVelmoraApplication::sharedInstance().delegate(command, this);
    }
    const platform::CommandTable &commands() const override {
        static const auto table = platform::CommandTable()
                                      .add("waitInBackground:", &Feature::waitInBackground)
                                      .add("twoForms:", &Feature::twoForms);
        return table;
    }

    /// The worker waits for a question, and then for a form.
    void waitInBackground() {
        platform::async([this] {
            if (QMErrorPresenter::doContinue("Go on?", {}))
                platform::inMain([this] { run(); });
        });
    }
    void twoForms() {
        run();
        run();
    }
    void run() {
        GoToForm form;
        if (form.runModal())
            places += form.settings.value("location").toInt();
    }

    QList<int> places;
};

class DriverTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        if (!feature)
            feature = new Feature;
    }
    void SetUp() override {
        feature->places.clear();
        ASSERT_EQ(answer("new 44100 16 1"), "ok");
    }
    void TearDown() override {
        for (const QWidget *window : QApplication::topLevelWidgets())
            EXPECT_FALSE(window->isVisible() && qobject_cast<const QDialog *>(window)) << "is left open";
        answer("close");
    }

    std::string answer(const QString &line) { return driver.answer(line).toStdString(); }

    static inline Feature *feature = nullptr; // belongs to the application until it ends
    Driver driver;
};

} // namespace

TEST_F(DriverTest, AnswersWithWhatAFormShows) {
    EXPECT_EQ(answer("do goTo:"), R"(ok form GoToTimeWindow {"location":0})");
    EXPECT_EQ(answer("print selection"), "ok [0,0]");
}

TEST_F(DriverTest, FillsAForm) {
    const auto track = QMSoundDocument::current()->currentTrack();
    ASSERT_TRUE(track->paste({QMSoundData::silence(track->sound()->quality(), 1000)}));
    EXPECT_EQ(answer(R"(do goTo: {"location": 500})"), "ok");
    EXPECT_EQ(answer("print selection"), "ok [500,500]");
    EXPECT_EQ(answer("do goTo: {}"), "ok");
    EXPECT_EQ(answer("print selection"), "ok [500,500]");
}

TEST_F(DriverTest, SaysWhatAFormDoesNotTake) {
    EXPECT_THAT(answer(R"(do goTo: {"place": 500})"), StartsWith("error GoToTimeWindow has no place"));
    EXPECT_THAT(answer(R"(do goTo: {"location": "far"})"), StartsWith("error location can't be"));
    EXPECT_THAT(answer(R"(do goTo: {"location": 1.5})"), StartsWith("error location can't be"));
    EXPECT_THAT(answer(R"(do addMarker: {"location": 5})"), StartsWith("error No form opened"));
    EXPECT_EQ(answer("print selection"), "ok [0,0]");
    EXPECT_EQ(driver.errors(), 4);
}

TEST_F(DriverTest, TellsWhyAFormRefusesOK) {
    answer("marker 5 A");
    EXPECT_EQ(answer(R"(do modifyMarkers: {"changeLocation": true, "markerFrequency": 0})"),
              "error The lines of the grid have to be at least one sample apart.");
}

TEST_F(DriverTest, GivesTheTagOfAMenuEntry) {
    for (const QString tag : {"1", "0"}) {
        EXPECT_EQ(answer("do envelopeShowType: " + tag), "ok");
        EXPECT_EQ(platform::UserDefaults::standard().string("QMShowEnvelope"), tag);
    }
}

TEST_F(DriverTest, ChoosesFiles) {
    const QTemporaryDir folder;
    const QString file = '"' + folder.filePath("a b.cue") + '"';
    answer("marker 5 A");
    EXPECT_THAT(answer("do exportMarkers:"), StartsWith("ok form QFileDialog"));
    EXPECT_EQ(answer("do exportMarkers: {\"file\": " + file + '}'), "ok");
    EXPECT_TRUE(QFile::exists(folder.filePath("a b.cue")));
    answer("do clearAllMarkers:");
    EXPECT_EQ(answer("do importMarkers: {\"file\": " + file + '}'), "ok");
    EXPECT_THAT(answer("print markers"), HasSubstr("\"A\""));
    EXPECT_THAT(answer(R"(do importMarkers: {"file": "/nowhere"})"), HasSubstr("File not found"));
}

TEST_F(DriverTest, GoesFromAQuestionToFilesAndTheirForm) {
    const QTemporaryDir folder;
    QFile file(folder.filePath("a.raw"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(QByteArray(1000, 0));
    file.close();
    const QString given = R"({"answer": "Import Raw Data", "file": "%1", "QMImportRawFormat": 1,
                             "QMImportRawChannels": 0, "QMImportRawHeaderSize": 200})";
    EXPECT_EQ(answer("do importRawData: " + given.arg(file.fileName())), "ok");
    answer("document 2");
    EXPECT_EQ(answer("print length"), "ok 400");
    answer("close");
}

TEST_F(DriverTest, AnswersWhatTheEditorWaitsFor) {
    EXPECT_EQ(answer("do waitInBackground:"), R"(ok form GoToTimeWindow {"double":2,"location":1})");
    EXPECT_EQ(answer(R"(do waitInBackground: {"answer": "No"})"), "ok");
    EXPECT_EQ(feature->places, QList<int>());
    EXPECT_EQ(answer(R"(do waitInBackground: {"location": 7})"), "ok");
    EXPECT_EQ(answer(R"(do twoForms: [{"location": 8}, {"double": 18}])"), "ok");
    EXPECT_EQ(answer(R"(do twoForms: {"location": 8, "double": 18})").substr(0, 5), "error");
    EXPECT_EQ(feature->places, QList<int>({7, 8, 9}));
}

TEST_F(DriverTest, HelpsWithAllLinesAndCommands) {
    const std::string help = answer("help");
    EXPECT_THAT(help, HasSubstr("\n greet NAME "));
    EXPECT_THAT(help, HasSubstr("\n marker FRAME NAME "));
    EXPECT_THAT(help, HasSubstr("\n do mergeClip: 2 "));
    EXPECT_THAT(help, EndsWith("\nok"));
    EXPECT_EQ(answer("greet \"you all\""), "ok hello you all");
}
