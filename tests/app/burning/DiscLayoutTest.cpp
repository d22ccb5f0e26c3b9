#include "app/burning/DiscLayout.h"

#include "app/burning/QMBurningCommands.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Judge.h"
#include "tests/support/Samples.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <numeric>

using testing::HasSubstr;

void loadFormats();

static QVariantMap settings(const QVariantMap &others = {}) {
    QVariantMap settings = {{"allmarkers", true}, {"gaps", 2.0}, {"title", "Disc"}};
    settings.insert(others);
    return settings;
}

TEST(DiscLayout, PartsASoundAtItsMarkers) {
    const QMMarkerList::Markers markers = {{"One", 1000, 1}, {"Note", 600'000, 0}, {"Two", 1'000'000, 2}};
    const QVariantMap colours = settings({{"allmarkers", false}, {"startColor", 1}, {"endColor", 2}});
    const struct {
        const char *what;
        QVariantMap settings;
        QMMarkerList::Markers markers;
        double rate;
        std::vector<DiscTrack> tracks;
    } cases[] = {
        {"each marker begins one",
         settings(),
         markers,
         44100,
         {{"One", 1000, 600'000}, {"Note", 600'000, 1'000'000}, {"Two", 1'000'000, 2'000'000}}},
        {"without pauses they change with a sector",
         settings({{"gaps", 0.5}}),
         {{"One", 1000}, {"Same sector", 1001}},
         44100,
         {{"Same sector", 588, 2'000'000}}},
        {"other markers are index points from the track's start",
         colours,
         markers,
         44100,
         {{"One", 1000, 1'000'000, {1018}}}},
        {"without markers it is one", settings(), {}, 44100, {{"Disc", 0, 2'000'000}}},
        {"what lies behind the sound ends it",
         settings(),
         {{"One", 0}, {"Two", 1'000'000}, {"Far", 3'000'000}},
         44100,
         {{"One", 0, 1'000'000}, {"Two", 1'000'000, 2'000'000}}},
        {"at another rate", settings(), {{"A", 88200}}, 88200, {{"A", 44100, 1'000'000}}},
    };
    for (const auto &[what, wanted, given, rate, tracks] : cases)
        EXPECT_EQ(DiscLayout(wanted, given, rate, 2'000'000).tracks, tracks) << what;
}

TEST(DiscLayout, HasAllOfASoundThatBeginsLate) {
    loadFormats();
    const QTemporaryDir folder;
    const QString path = folder.filePath("disc.toc");
    const auto track = trackOf(steady(100, 600'000));
    track->setOffset(100'000);
    const auto markers = std::make_shared<QMMarkerList>(QMMarkerList::Markers{{"One", 0}, {"Two", 294'000}});
    const SoundContents contents = {{track}, {{"QMMarkerList", platform::archivedValue(markers)}}, nullptr};
    ASSERT_TRUE(
        QMBurningCommands::writeLayout(contents, settings(), path, *QMTaskController::taskWithName("")));
    const QByteArray sound = outputOf("sox", {path + ".wav", "-t", "raw", "-"});
    const auto *frames = reinterpret_cast<const int16_t *>(sound.constData());
    ASSERT_GT(sound.size(), 700'000 * 4);
    for (const auto &[frame, value] : {std::pair(99'999, 0), {100'000, 100}, {699'999, 100}, {700'000, 0}})
        EXPECT_EQ(frames[2 * frame], value) << frame;
}

TEST(DiscLayout, HasNoMoreIndexPointsThanDiscsDo) {
    platform::UserDefaults::standard().setValue("QMCreateIndexPoints", true);
    QMMarkerList::Markers markers = {{"Song", 0, 1}};
    for (int i = 1; i < 300; i++)
        markers.push_back({"Point", i * 588 * 2 / 3});
    const QVariantMap wanted = settings({{"allmarkers", false}, {"startColor", 1}, {"endColor", 2}});
    const QByteArray contents = DiscLayout(wanted, markers, 44100, 1'000'000).contents("a.wav");
    EXPECT_EQ(contents.count("INDEX"), 98);
    EXPECT_EQ(contents.count("INDEX 00:00:02\n"), 1);
}

TEST(DiscLayout, SaysWhatNoDiscCanHave) {
    QMMarkerList::Markers many;
    for (int i = 0; i < 100; i++)
        many.push_back({"Track", i * 200'000});
    EXPECT_THAT(DiscLayout(settings(), many, 44100, 20'000'000).problem().toStdString(), HasSubstr("99"));
    many.resize(99);
    EXPECT_EQ(DiscLayout(settings(), many, 44100, 20'000'000).problem(), "");
    EXPECT_THAT(
        DiscLayout(settings(), {{"Long", 0}, {"Short", 300'000}}, 44100, 400'000).problem().toStdString(),
        HasSubstr("'Short'"));
    for (const char *number : {"", "123", "12345678901ab"})
        EXPECT_NE(DiscLayout(settings({{"hasmcn", true}, {"mcn", number}}), {}, 44100, 400'000).problem(),
                  "");
}

TEST(DiscLayout, IsUnderstoodByTheProgramThatWritesIt) {
    loadFormats();
    const QTemporaryDir folder;
    const QString path = folder.filePath("a \"disc\".toc");
    std::vector<int16_t> samples(600'000);
    std::iota(samples.begin(), samples.end(), int16_t(0));
    const auto markers = std::make_shared<QMMarkerList>(
        QMMarkerList::Markers{{"Jürgen \"J\": Lied", 1000}, {"Ohne", 300'000}});
    const SoundContents contents = {
        {trackOf(dataOf(samples, 1))}, {{"QMMarkerList", platform::archivedValue(markers)}}, nullptr};
    const QVariantMap wanted = settings({{"hascdtext", true},
                                         {"marker", 1},
                                         {"performer", "Chor"},
                                         {"hasmcn", true},
                                         {"mcn", "1234567890128"},
                                         {"gaps", 3.0}});
    ASSERT_TRUE(QMBurningCommands::writeLayout(contents, wanted, path, *QMTaskController::taskWithName("")));

    // The disc itself begins with two seconds of silence. 299,000 frames fill 509 sectors.
    const std::string shown = outputOf("cdrdao", {"show-toc", path}).toStdString();
    EXPECT_THAT(shown, HasSubstr("1234567890128"));
    EXPECT_THAT(shown, Not(HasSubstr("COPY NOT PERMITTED")));
    EXPECT_THAT(shown, HasSubstr("START  00:01:00"));
    EXPECT_THAT(shown, HasSubstr("END    00:07:59"));
    outputOf("cdrdao", {"read-test", path});
    const std::string text = platform::readFile(path).value_or(QByteArray()).toStdString();
    EXPECT_THAT(text, HasSubstr(R"(TITLE "Lied" PERFORMER "J\374rgen \"J\"")"));
    EXPECT_THAT(text, HasSubstr(R"(TITLE "Ohne" PERFORMER "Chor")"));

    const QByteArray sound = outputOf("sox", {path + ".wav", "-t", "raw", "-"});
    const auto *frames = reinterpret_cast<const int16_t *>(sound.constData());
    ASSERT_EQ(sound.size(), (509 + 511) * 588 * 4);
    EXPECT_EQ(frames[0], samples[1000]);
    EXPECT_EQ(frames[1], samples[1000]) << "both channels";
    EXPECT_EQ(frames[2 * 298'999], samples[299'999]);
    EXPECT_EQ(frames[2 * 299'000], 0) << "the rest of the sector";
    EXPECT_EQ(frames[2 * 509 * 588], samples[300'000]);
}
