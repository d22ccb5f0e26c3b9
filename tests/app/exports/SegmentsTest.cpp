#include "app/exports/Segments.h"

#include "app/exports/SegmentFiles.h"
#include "app/exports/SplitPanel.h"
#include "framework/formats/Cid3Header.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/system/Files.h"
#include "tests/app/batch/Files.h"
#include "tests/support/LateUnit.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <gmock/gmock.h>
#include <numeric>

using testing::ElementsAre;
using Markers = QMMarkerList::Markers;

static QVariant archived(const Markers &markers) {
    return platform::archivedValue(std::make_shared<QMMarkerList>(markers));
}

static Markers markersOf(const QVariantMap &metadata) {
    return platform::archivedObject<QMMarkerList>(metadata["QMMarkerList"])->markers();
}

TEST(Splitting, FindsWhatLiesBetweenMarkers) {
    const Markers song = {{"Verse", 20}, {"Intro", 10}, {"Take 1", 20, 1}, {"Late", 90}};
    const Markers takes = {{"S1", 10, 1}, {"E1", 20, 2}, {"Note", 25, 3}, {"S2", 30, 1}, {"S3", 40, 1}};
    const struct {
        const char *what;
        Splitting splitting;
        Markers markers;
        std::vector<Segment> segments;
    } cases[] = {
        {"the last of several at one place names it",
         {},
         song,
         {{10, 20, "Intro"}, {20, 90, "Take 1"}, {90, 100, "Late"}}},
        {"one at the end begins nothing", {}, {{"A", 0}, {"B", 100}}, {{0, 100, "A"}}},
        {"an end belongs to one start",
         {false, 1, 2},
         takes,
         {{10, 20, "S1"}, {30, 100, "S2"}, {40, 100, "S3"}}},
        {"the same colour starts and ends",
         {false, 1, 1},
         takes,
         {{10, 30, "S1"}, {30, 40, "S2"}, {40, 100, "S3"}}},
        {"no such colour", {false, 5, 2}, takes, {}},
    };
    for (const auto &[what, splitting, markers, segments] : cases)
        EXPECT_EQ(splitting.segmentsOf(markers, 100), segments) << what;
}

TEST(Splitting, GivesEachFileANameOfItsOwn) {
    const QStringList names = fileNames({{0, 1, "Verse"},
                                         {0, 1, "Verse"},
                                         {0, 1, "A/B: live"},
                                         {0, 1, ""},
                                         {0, 1, "..\n"},
                                         {0, 1, "Verse"},
                                         {0, 1, QString(200, QChar(0x00DC))},
                                         {0, 1, "VERSE"}},
                                        "wav", QDir::tempPath());
    EXPECT_EQ(names.mid(0, 3), QStringList({"Verse.wav", "Verse-1.wav", "A-B- live.wav"}));
    EXPECT_EQ(names[5], "Verse-2.wav");
    for (const QString &name : {names[3], names[4]})
        EXPECT_TRUE(name.size() > 4 && !name.startsWith('.')) << name.toStdString();
    EXPECT_LT(names[6].toUtf8().size(), 255);
    EXPECT_EQ(names[7], "VERSE-3.wav") << "memory cards don't tell letters apart by their case";
}

class SegmentsTest : public FilesTest {
protected:
    void SetUp() override {
        std::iota(_samples.begin(), _samples.end(), int16_t(1));
        _document = {{trackOf(dataOf(_samples))},
                     {{"QMMarkerList", archived({{"a", 100}, {"b", 400}, {"c", 700}})}, {"QMTitle", "Song"}},
                     nullptr};
    }
    std::vector<int16_t> part(int64_t from, int64_t to) const {
        return {_samples.begin() + from, _samples.begin() + to};
    }

    std::vector<int16_t> _samples = std::vector<int16_t>(1000);
    SoundContents _document;
};

TEST_F(SegmentsTest, HaveExactlyTheirFrames) {
    const SoundContents inside = contentsOf({200, 500}, _document);
    EXPECT_EQ(samplesOf(*inside.tracks.front()), part(200, 500));
    EXPECT_EQ(markersOf(inside.metadata), Markers({{"b", 200}}));

    EXPECT_EQ(markersOf(contentsOf({200, 400}, _document).metadata), Markers()) << "it begins the next one";

    // The track begins after the start of the segment and ends before its end: silence fills the rest.
    _document.tracks.front()->setOffset(300);
    const SoundContents around = contentsOf({100, 1400}, _document);
    std::vector<int16_t> expected(1300);
    std::ranges::copy(_samples, expected.begin() + 200);
    EXPECT_EQ(samplesOf(*around.tracks.front()), expected);
    EXPECT_EQ(around.tracks.front()->offset(), 0);
    EXPECT_EQ(samplesOf(*contentsOf({0, 50}, _document).tracks.front()), std::vector<int16_t>(50));
}

TEST_F(SegmentsTest, TracksOfADiscHaveTheirOwnIsrc) {
    const Markers tracks = {{"a", 0, 0, 0, {{TrackOfDisc, QVariantMap{{"recording", "ABCDE1234567"}}}}},
                            {"b", 400}};
    _document.metadata["QMMarkerList"] = archived(tracks);
    _document.metadata["QMISRC"] = "DISCS0000001";
    EXPECT_EQ(contentsOf({0, 400}, _document).metadata["QMISRC"], "ABCDE1234567");
    EXPECT_FALSE(contentsOf({400, 900}, _document).metadata.contains("QMISRC"));
    EXPECT_EQ(contentsOf({0, 1000}, {.tracks = _document.tracks, .metadata = {{"QMISRC", "DISCS0000001"}}})
                  .metadata["QMISRC"],
              "DISCS0000001");
}

TEST_F(SegmentsTest, DoNotPassForTheWhole) {
    const QByteArray frame = QByteArray("\0MusicBrainz Release Track Id\0abc", 33);
    _document.metadata.insert(
        {{OwnTexts + QString("MUSICBRAINZ_TRACKID"), "abc"},
         {OwnTexts + QString("MOOD"), "calm"},
         {OwnTexts + QString("TRACKTOTAL"), "12"},
         {QMid3Converter::UnknownTags, QMid3Converter::listOf({{platform::fourChars("TXXX"), frame}})}});
    const QVariantMap whole = contentsOf({0, 1000}, _document).metadata;
    EXPECT_EQ(ownTexts(whole).keys(), QStringList({"MOOD", "MUSICBRAINZ_TRACKID", "TRACKTOTAL"}));
    const QVariantMap part = contentsOf({0, 400}, _document).metadata;
    EXPECT_EQ(ownTexts(part).keys(), QStringList({"MOOD", "TRACKTOTAL"}));
    EXPECT_EQ(part[QMid3Converter::UnknownTags].toList(), QVariantList());

    const auto wave = QMSoundFormatManager::sharedInstance().formatForExtension("wav");
    for (const bool numbered : {true, false}) {
        ASSERT_TRUE(writeSegments(_document, {{0, 400, "One"}, {400, 1000, "Two"}}, path("Song"), {wave},
                                  numbered, *_task));
        const QByteArray file = *platform::readFile(path("Song/One.wav"));
        EXPECT_TRUE(file.contains("calm"));
        EXPECT_NE(file.contains("TRACKTOTAL"), numbered);
    }
}

TEST_F(SegmentsTest, AreTheWholeWhenTheyArePutTogether) {
    const std::vector<Segment> segments = {{0, 300, "One"}, {300, 301, "Two"}, {301, 1000, "Two"}};
    const auto wave = QMSoundFormatManager::sharedInstance().formatForExtension("wav");
    _document.tracks.front()->setEffects({std::make_shared<LateUnit>(100, 1, true)}); // adds an echo
    ASSERT_TRUE(wave->writer()->writeTracks(_document.tracks, path("whole.wav"), {}, *_task));
    write("Song/old.wav", 7);
    ASSERT_TRUE(writeSegments(_document, segments, path("Song"), {wave}, true, *_task));
    EXPECT_THAT(names("Song"), ElementsAre("One.wav", "Two-1.wav", "Two.wav"));
    EXPECT_EQ(names(), QStringList("whole.wav"));

    const auto read = [&](const QString &name, QVariantMap &metadata) {
        const auto tracks = wave->reader()->readSoundFromFile(path(name), metadata, *_task);
        return tracks ? integersOf(tracks->front()->sound()->data()) : std::vector<int16_t>();
    };
    std::vector<int16_t> together;
    QVariantMap metadata;
    for (const auto &[name, title] : {std::pair("One", "One"), {"Two", "Two"}, {"Two-1", "Two"}}) {
        std::ranges::copy(read(QString("Song/%1.wav").arg(name), metadata), std::back_inserter(together));
        EXPECT_EQ(metadata["QMTitle"], title);
        EXPECT_EQ(metadata["QMTrack"].toString().right(2), "/3");
    }
    EXPECT_EQ(together, read("whole.wav", metadata));
    EXPECT_EQ(together.size(), _samples.size());
}

TEST_F(SegmentsTest, FollowALinkToTheirFolder) {
    const auto wave = QMSoundFormatManager::sharedInstance().formatForExtension("wav");
    write("Disk/old.wav", 7);
    ASSERT_TRUE(QFile::link("Disk", path("Song")));
    ASSERT_TRUE(writeSegments(_document, {{0, 300, "One"}}, path("Song"), {wave}, false, *_task));
    EXPECT_THAT(names("Disk"), ElementsAre("One.wav"));
    EXPECT_TRUE(QFileInfo(path("Song")).isSymLink());
}

TEST_F(SegmentsTest, LeaveNothingWhenTheyFail) {
    const auto wave = QMSoundFormatManager::sharedInstance().formatForExtension("wav");
    write("Song/old.wav", 7);
    _task->cancel();
    const auto cancelled = writeSegments(_document, {{0, 300, "One"}}, path("Song"), {wave}, false, *_task);
    EXPECT_TRUE(!cancelled && cancelled.error().isCancelled());
    EXPECT_THAT(names("Song"), ElementsAre("old.wav"));
    EXPECT_EQ(QDir(path(".")).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList("Song"));

    const auto nowhere = writeSegments(_document, {{0, 300, "One"}}, path("a/b"), {wave}, false,
                                       *QMTaskController::taskWithName(""));
    EXPECT_FALSE(nowhere);
}

TEST_F(SegmentsTest, AreNotOfferedToOpenAFolderThatTheyReplace) {
    write("Song/old.wav", 7);
    const auto wave = QMSoundFormatManager::sharedInstance().formatForExtension("wav");
    SplitPanel panel({_document.tracks, {}, wave}, {{"a", 100}}, nullptr);
    panel.setDirectory(path("."));
    panel.setName("Song");
    panel.show();
    QCoreApplication::processEvents();
    const QPushButton *button = panel.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Save);
    EXPECT_TRUE(button->isEnabled());
    EXPECT_EQ(button->text(), "&Split");
}
