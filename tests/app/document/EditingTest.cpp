#include "tests/app/document/Editing.h"

#include "app/document/QMTrackProxy.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "tests/support/Gain.h"
#include "tests/support/Hands.h"
#include "tests/support/Judge.h"

#include <QMessageBox>
#include <gmock/gmock.h>

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using Tracks = QMSoundDocument::Tracks;

namespace {

class Editing : public testing::Test {
protected:
    void SetUp() override { setSmartEdits(0); }
    void TearDown() override { closeAll(); }
};

/// Returns the samples that sox makes of a sound with an effect and its arguments.
std::vector<int16_t> soxed(const QMSoundData &data, const QString &effect, int channels) {
    const std::vector<int16_t> samples = samplesOf(data);
    const auto raw = [](int count) {
        return QStringList{"-t",     "raw", "-r", "44100", "-e",
                           "signed", "-b",  "16", "-c",    QString::number(count)};
    };
    const QByteArray output =
        outputOf("sox",
                 QStringList("-D") + raw(data.quality().channels()) + QStringList("-") + raw(channels) +
                     QStringList("-") + effect.split(' '),
                 QByteArray(reinterpret_cast<const char *>(samples.data()), qsizetype(samples.size() * 2)));
    const auto *read = reinterpret_cast<const int16_t *>(output.constData());
    return {read, read + output.size() / 2};
}

/// Returns how many samples differ by more than rounding.
size_t differences(const std::vector<int16_t> &a, const std::vector<int16_t> &b) {
    EXPECT_EQ(a.size(), b.size());
    size_t count = 0;
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++)
        count += std::abs(a[i] - b[i]) > 1;
    return count;
}

TEST_F(Editing, AgreesWithAnotherEditor) {
    struct Case {
        const char *commands;
        int channels;
        const char *sox;
        std::vector<const char *> tracks; ///< arguments of sox for each; empty: one track
        int seams;                        ///< how many places smart edits may fade over
    };
    const std::vector<Case> cases = {
        {"clear:", 2, "trim 0 5000s 3000s", {}, 1},
        {"cut:", 2, "trim 0 5000s 3000s", {}, 1},
        {"deleteAll:", 2, "trim 0 5000s 3000s", {}, 1},
        {"crop:", 2, "trim 5000s 3000s", {}, 2},
        {"silence:", 2, "trim 0 5000s 3000s pad 3000s@5000s", {}, 2},
        {"cut: paste:", 2, "trim 0", {}, 2},
        {"convertToMono:", 2, "remix 1,2", {}, 0},
        {"convertToStereo:", 1, "remix 1 1", {}, 0},
        {"splitTrack:", 2, "", {"remix 1", "remix 2"}, 0},
        {"copy: pasteToNew:", 2, "", {"trim 0", "trim 5000s 3000s"}, 2},
        {"splitTrack: mergeTrack:", 2, "trim 0", {}, 0},
        {"flatten:", 2, "trim 0", {}, 0},
    };
    for (const double smart : {0.0, 20.0}) {
        setSmartEdits(smart);
        for (const Case &each : cases) {
            const QMSoundData data = noise(20'000, each.channels, 1);
            const auto document = QMSoundDocument::documentFromTracks({trackOf(data)});
            document->tracks()[0]->sound()->setSelection({5000, 8000});
            for (const QString &command : QString(each.commands).split(' '))
                EXPECT_TRUE(perform(*document, command)) << each.commands;
            const auto effects = each.tracks.empty() ? std::vector{each.sox} : each.tracks;
            ASSERT_EQ(document->tracks().size(), effects.size()) << each.commands;
            for (size_t i = 0; i < effects.size(); i++) {
                const auto sound = document->tracks()[i]->sound();
                const int channels = sound->quality().channels();
                const size_t fading = smart > 0 ? size_t(each.seams * 882 * channels) : 0;
                EXPECT_LE(differences(samplesOf(sound->data()), soxed(data, effects[i], channels)), fading)
                    << each.commands << " with " << smart << " ms";
            }
        }
    }
}

TEST_F(Editing, OffersWhatCanBeDone) {
    const QStringList commands = {
        "clear:",           "deleteAll:",     "copy:",           "cut:",        "crop:",
        "copyToNew:",       "cutToNew:",      "paste:",          "pasteOver:",  "pasteToNew:",
        "clearEnvelope:",   "applyEnvelope:", "flattenTrack:",   "flatten:",    "flattenToNew:",
        "mergeTrack:",      "deleteTrack:",   "mapToAll:",       "splitTrack:", "convertToMono:",
        "convertToStereo:", "selectAll:",     "duplicateTrack:", "insertGap:",  "playSound:",
        "togglePause:",     "stopSound:",     "saveDocument:"};
    const auto offered = [&](QMSoundDocument &document) {
        QStringList enabled;
        for (const QString &command : commands) {
            platform::CommandItem item{.command = command};
            if (platform::commandState(item, &document) == platform::CommandState::Enabled)
                enabled += command.chopped(1);
        }
        return enabled.join(' ').toStdString();
    };
    const auto document = QMSoundDocument::newDocument({44100, 2, 2});
    EXPECT_EQ(offered(*document), "splitTrack convertToMono");

    const auto track = trackOf(noise(100, 1, 1));
    const auto mono = QMSoundDocument::documentFromTracks({track});
    const std::string always = "flatten flattenToNew convertToStereo selectAll duplicateTrack insertGap "
                               "playSound togglePause saveDocument";
    EXPECT_EQ(offered(*mono), always);
    track->setEffects({std::make_shared<Gain>(0.5F)});
    EXPECT_EQ(offered(*mono), "flattenTrack " + always);
    track->volumes()->replaceVolumesWith({{0, 1}, {99, 0.5}});
    EXPECT_EQ(offered(*mono), "clearEnvelope applyEnvelope flattenTrack " + always);
    track->sound()->setSelection({10, 20});
    EXPECT_EQ(offered(*mono), "clear deleteAll copy cut crop copyToNew cutToNew clearEnvelope applyEnvelope "
                              "flattenTrack " +
                                  always);
    perform(*mono, "copy:");
    EXPECT_EQ(offered(*document), "paste pasteOver pasteToNew splitTrack convertToMono");
}

/// Returns a track with the same level in all frames and channels, by which a test recognises its samples.
std::shared_ptr<QMTrack> steadyTrack(int16_t level, int64_t frames, int channels = 1, int64_t offset = 0) {
    const auto track = trackOf(steady(level, frames, channels));
    track->setOffset(offset);
    return track;
}

/// Returns the offset, length and type of each track.
std::vector<std::tuple<int64_t, int64_t, int>> layoutOf(const QMSoundDocument &document) {
    std::vector<std::tuple<int64_t, int64_t, int>> layout;
    for (const auto &track : document.tracks())
        layout.emplace_back(track->offset(), track->sound()->length(),
                            track->metadata()->value("type").toInt());
    return layout;
}

TEST_F(Editing, MergesTracksAsTheyAreHeard) {
    struct Case {
        int channels, type, otherChannels, otherType;
        std::tuple<int64_t, int64_t, int> merged;
        int mergedChannels;
    };
    const std::vector<Case> cases = {{1, 2, 1, 2, {0, 1500, 2}, 1}, {1, 2, 1, 0, {0, 1500, 0}, 2},
                                     {1, 0, 1, 0, {0, 1500, 0}, 2}, {1, 1, 1, 1, {0, 1500, 1}, 1},
                                     {1, 5, 2, 1, {0, 1500, 1}, 2}, {2, 1, 2, 1, {0, 1500, 1}, 2}};
    for (const Case &each : cases) {
        const auto first = steadyTrack(1000, 1000, each.channels, 500);
        const auto second = steadyTrack(4000, 1000, each.otherChannels);
        first->metadata()->setValue("type", each.type);
        second->metadata()->setValue("type", each.otherType);
        second->metadata()->setValue("volume", 0.5);
        const auto document = QMSoundDocument::documentFromTracks({first, second});
        document->setCurrentTrack(first);
        ASSERT_TRUE(perform(*document, "mergeTrack:"));
        EXPECT_THAT(layoutOf(*document), ElementsAre(each.merged));
        const auto merged = document->currentTrack();
        EXPECT_EQ(merged->sound()->quality().channels(), each.mergedChannels);
        EXPECT_EQ(merged->metadata()->value("volume").toDouble(), 1);
        EXPECT_FALSE(merged->metadata()->value("mute").toBool());
        if (each.mergedChannels == 1)
            EXPECT_EQ(samplesOf(*merged)[700], 3000);
    }
}

TEST_F(Editing, MergesWithTheTrackBelowUnlessOnlyTheOneAboveIsAlike) {
    const auto mono = [] { return steadyTrack(1, 10); };
    const auto stereo = [] { return steadyTrack(1, 10, 2); };
    struct Case {
        Tracks tracks;
        size_t current;
        QString title;
    };
    for (const Case &each : std::vector<Case>{{{mono()}, 0, "Merge Tracks"},
                                              {{mono(), stereo(), mono()}, 0, "Merge with Next Track"},
                                              {{mono(), mono(), mono()}, 1, "Merge with Next Track"},
                                              {{mono(), mono(), stereo()}, 1, "Merge with Previous Track"},
                                              {{stereo(), mono(), stereo()}, 1, "Merge with Next Track"},
                                              {{mono(), stereo()}, 1, "Merge with Previous Track"}}) {
        const auto document = QMSoundDocument::documentFromTracks(each.tracks);
        document->setCurrentTrack(each.tracks[each.current]);
        platform::CommandItem item{.command = "mergeTrack:"};
        const auto state = platform::commandState(item, document.get());
        EXPECT_EQ(state == platform::CommandState::Enabled, each.tracks.size() > 1);
        EXPECT_EQ(item.title, each.title);
    }
}

/// Returns a muted track of volume 0.5, with envelopes of 0.5 and an effect that halves the sound.
std::shared_ptr<QMTrack> shapedTrack(int channels) {
    const auto track = steadyTrack(8000, 1000, channels, 500);
    track->metadata()->setValue("volume", 0.5);
    track->metadata()->setValue("mute", true);
    track->setName("Voice");
    track->volumes()->replaceVolumesWith({{0, 0.5}, {999, 0.5}});
    track->pannings()->replaceVolumesWith({{0, 0.5}, {999, 0.5}});
    track->setEffects({std::make_shared<Gain>(0.5F)});
    return track;
}

TEST_F(Editing, AppliesEnvelopesOnce) {
    for (const int channels : {1, 2}) {
        for (const QString command : {"applyEnvelope:", "flattenTrack:", "clearEnvelope:"}) {
            const auto document =
                QMSoundDocument::documentFromTracks({steadyTrack(0, 10), shapedTrack(channels)});
            ASSERT_TRUE(perform(*document, command));
            const QMTrack &track = *document->currentTrack();
            const bool applied = command == "applyEnvelope:", bounced = command == "flattenTrack:";
            const int level = bounced ? 2000 : applied ? 4000 : 8000;
            const double panned = channels == 2 && command != "clearEnvelope:" ? std::sqrt(2) : 1;
            EXPECT_NEAR(samplesOf(track)[500 * size_t(channels)], level * panned, 1) << command.toStdString();
            EXPECT_EQ(track.offset(), 500);
            EXPECT_EQ(track.metadata()->value("volume").toDouble(), 0.5);
            EXPECT_TRUE(track.metadata()->value("mute").toBool());
            EXPECT_EQ(track.effects().size(), bounced ? 0 : 1);
            EXPECT_EQ(track.name(), "Voice");
            EXPECT_EQ(track.volumes()->volumeAt(500), 1);
            const bool kept = channels == 1 && command != "clearEnvelope:";
            EXPECT_EQ(track.pannings()->volumeAt(500), kept ? 0.5 : 0) << "one channel can't be panned";
            EXPECT_FALSE(perform(*document, "applyEnvelope:"));
            perform(*document, "undo:");
            EXPECT_EQ(samplesOf(*document->tracks()[1])[500], 8000);
            EXPECT_EQ(document->tracks()[1]->volumes()->volumeAt(500), 0.5);
        }
    }
}

TEST_F(Editing, BouncesAllTracksAndKeepsMarkers) {
    const QMMarkerList::Markers markers = {{"Verse", 5}};
    const auto document = QMSoundDocument::documentFromTracks(
        {steadyTrack(1000, 1000, 1, 0), steadyTrack(500, 1000, 2, 500)}, {}, {{"QMTitle", "Song"}}, markers);
    ASSERT_TRUE(perform(*document, "flattenToNew:"));
    ASSERT_TRUE(perform(*document, "flatten:"));
    const auto copy = std::static_pointer_cast<QMSoundDocument>(Documents::shared().all().back());
    ASSERT_NE(copy, document);
    for (const auto &each : {document, copy}) {
        EXPECT_THAT(layoutOf(*each), ElementsAre(std::tuple(0, 1500, 0)));
        EXPECT_EQ(samplesOf(*each->tracks()[0])[1400], 1500);
        EXPECT_EQ(each->markers()->markers(), markers);
        EXPECT_EQ(each->metadata()["QMTitle"], "Song");
    }
    EXPECT_EQ(document->undoManager()->undoName(), "Flatten Document");
}

TEST_F(Editing, TellsWhatIsTooLoud) {
    for (const QString command : {"mergeTrack:", "flattenToNew:", "flatten:"}) {
        const auto document =
            QMSoundDocument::documentFromTracks({steadyTrack(25'000, 1000), steadyTrack(25'000, 1000)});
        ASSERT_TRUE(perform(*document, command));
        ASSERT_TRUE(comesTrue([] { return dialogInFront(); })) << command.toStdString();
        EXPECT_EQ(qobject_cast<QMessageBox *>(dialogInFront())->text(), "The sound is too loud.");
        click(dialogInFront(), "OK");
    }
}

TEST_F(Editing, DeletesTheSameTimeInAllTracks) {
    const auto clips = steadyTrack(1, 4000);
    clips->metadata()->setValue("QMGapsList", QVariantList{QVariantMap{{"pos", 900}, {"length", 200}},
                                                           QVariantMap{{"pos", 2000}, {"length", 0}}});
    const auto document = QMSoundDocument::documentFromTracks(
        {steadyTrack(1, 5000), steadyTrack(1, 5000, 1, 2000), clips, steadyTrack(1, 100, 1, 4000)}, {}, {},
        {{"Before", 500}, {"In", 1500}, {"Behind", 3500}});
    document->setCurrentTrack(document->tracks()[0]);
    document->tracks()[0]->sound()->setSelection({1000, 3000});
    const auto before = layoutOf(*document);
    ASSERT_TRUE(perform(*document, "deleteAll:"));
    EXPECT_THAT(layoutOf(*document), ElementsAre(std::tuple(0, 3000, 2), std::tuple(1000, 4000, 2),
                                                 std::tuple(0, 2000, 2), std::tuple(2000, 100, 2)));
    EXPECT_THAT(clips->gaps(), ElementsAre(QMGap{900, 100}));
    EXPECT_THAT(document->markers()->markers(),
                ElementsAre(QMMarker{"Before", 500}, QMMarker{"Behind", 1500}));
    EXPECT_EQ(document->undoManager()->undoName(), "Delete all tracks");
    perform(*document, "undo:");
    EXPECT_EQ(layoutOf(*document), before);
    EXPECT_EQ(document->markers()->markers().size(), 3);
}

TEST_F(Editing, GoesOnWithWhatComesInThePlaceOfATrack) {
    for (const QString command : {"convertToMono:", "splitTrack:", "mergeTrack:", "flattenTrack:"}) {
        const auto document = QMSoundDocument::documentFromTracks(
            {steadyTrack(1, 100), shapedTrack(2), steadyTrack(1, 500, 2), steadyTrack(1, 500)});
        const auto track = document->tracks()[1];
        document->setCurrentTrack(track);
        track->sound()->setSelection({100, 200});
        ASSERT_TRUE(perform(*document, command)) << command.toStdString();
        EXPECT_EQ(document->currentTrack(), document->tracks()[1]) << command.toStdString();
        EXPECT_NE(document->currentTrack(), track);
        EXPECT_EQ(document->currentTrack()->sound()->safeSelection(), QMSoundSelection(600, 700));
        perform(*document, "undo:");
        EXPECT_EQ(document->currentTrack(), track) << command.toStdString();
        EXPECT_EQ(track->sound()->selection(), QMSoundSelection(100, 200));
    }
}

TEST_F(Editing, SelectsTheNearestClipWithAllChannels) {
    const auto track = steadyTrack(1, 4000, 2, 500);
    track->metadata()->setValue("QMGapsList", QVariantList{QVariantMap{{"pos", 1000}, {"length", 1000}},
                                                           QVariantMap{{"pos", 3000}, {"length", 0}}});
    const auto document = QMSoundDocument::documentFromTracks({track});
    const struct {
        int64_t place;
        QMSoundSelection clip;
    } cases[] = {{-400, {0, 1000}},    {500, {0, 1000}},     {1100, {0, 1000}},
                 {1900, {2000, 3000}}, {3000, {3000, 4000}}, {9000, {3000, 4000}}};
    for (const auto &[place, clip] : cases) {
        track->sound()->setSelection({place, place, 0b01});
        EXPECT_TRUE(perform(*document, "selectAll:")) << place;
        EXPECT_EQ(track->sound()->selection(), clip) << place;
    }
}

TEST_F(Editing, ADuplicateSoundsLikeItsTrack) {
    const auto document = QMSoundDocument::documentFromTracks({shapedTrack(2)});
    ASSERT_TRUE(perform(*document, "duplicateTrack:"));
    const auto copy = document->currentTrack();
    ASSERT_EQ(document->tracks().size(), 2);
    EXPECT_EQ(copy->pannings()->volumeAt(500), 0.5);
    EXPECT_EQ(copy->effects().size(), 1);
    EXPECT_EQ(copy->name(), "Voice");

    platform::perform({.command = "duplicateTrack:"}, document.get());
    // The command is undone before its work has ended.
    document->undoManager()->undo();
    perform(*document, {});
    EXPECT_EQ(document->tracks().size(), 2);
}

TEST_F(Editing, TracksComeBackWithWhatWasSelectedInThem) {
    const auto document = QMSoundDocument::documentFromTracks({steadyTrack(1, 100), steadyTrack(1, 900)});
    document->tracks()[0]->sound()->setSelection({10, 20});
    document->tracks()[1]->sound()->setSelection({500, 600});
    document->setCurrentTrack(document->tracks()[1]);
    for (const char *command : {"flatten:", "mergeTrack:"}) {
        ASSERT_TRUE(perform(*document, command));
        EXPECT_EQ(document->currentTrack()->sound()->selection(), QMSoundSelection(500, 600)) << command;
        perform(*document, "undo:");
        EXPECT_EQ(document->tracks()[0]->sound()->selection(), QMSoundSelection(10, 20)) << command;
        EXPECT_EQ(document->tracks()[1]->sound()->selection(), QMSoundSelection(500, 600)) << command;
    }
}

TEST_F(Editing, BothSidesOfATrackHaveTheirEnvelopesEndWithTheClips) {
    const auto document = QMSoundDocument::documentFromTracks({steadyTrack(1, 1000, 2)});
    document->currentTrack()->splitClip({400, 400});
    ASSERT_TRUE(perform(*document, "splitTrack:"));
    for (const auto &side : document->tracks())
        for (const auto &envelope : side->envelopes())
            EXPECT_EQ(envelope->volumes().size(), 4);
}

TEST_F(Editing, MarkersComeBackWithTheirSoundOnce) {
    // A track has an offset once its first clip was deleted.
    for (const int64_t offset : {0, 700}) {
        const auto track = steadyTrack(1, 5000, 1, offset);
        const auto document = QMSoundDocument::documentFromTracks(
            {track}, {}, {},
            {{"A", offset + 1000}, {"B", offset + 1500}, {"C", offset + 2000}, {"End", offset + 5000}});
        const QMMarkerList::Markers before = document->markers()->markers();
        track->sound()->setSelection({1000, 2000});
        perform(*document, "cut:");
        EXPECT_THAT(document->markers()->markers(),
                    ElementsAre(QMMarker{"C", offset + 1000}, QMMarker{"End", offset + 4000}));
        perform(*document, "paste:");
        EXPECT_EQ(document->markers()->markers(), before);
        track->sound()->selectAll();
        perform(*document, "cut:");
        perform(*document, "paste:");
        EXPECT_EQ(document->markers()->markers(), before) << "with the whole sound";
        track->sound()->setSelection({1000, 2000});
        perform(*document, "addMarker:");
        EXPECT_EQ(document->markers()->markers(), before) << "both ends have one";
    }
}

TEST_F(Editing, ACopyBringsItsMarkersAndLeavesTheOldOnes) {
    const QMMarkerList::Markers markers = {{"Intro", 0}, {"Main", 1000}, {"End", 4000}};
    const struct {
        QMSoundSelection copied;
        std::vector<const char *> pasting;
        QMMarkerList::Markers now;
    } cases[] = {
        {{0, 1000}, {"paste:"}, {{"Intro", 0}, {"Intro", 1000}, {"Main", 2000}, {"End", 5000}}},
        {{0, 4000},
         {"paste:"},
         {{"Intro", 0}, {"Main", 1000}, {"End", 4000}, {"Intro", 4000}, {"Main", 5000}, {"End", 8000}}},
        {{0, 4000}, {"newTrack:", "paste:"}, markers},
        {{0, 4000}, {"pasteToNew:"}, markers},
    };
    for (const auto &[copied, pasting, now] : cases) {
        SCOPED_TRACE(pasting.front());
        const auto track = steadyTrack(1, 4000);
        const auto document = QMSoundDocument::documentFromTracks({track}, {}, {}, markers);
        track->sound()->setSelection(copied);
        ASSERT_TRUE(perform(*document, "copy:"));
        track->sound()->setSelection({0, 0});
        for (const char *command : pasting)
            ASSERT_TRUE(perform(*document, command));
        EXPECT_THAT(document->markers()->markers(), testing::UnorderedElementsAreArray(now));
    }
}

TEST_F(Editing, TheFirstChapterHasItsTitleWhateverIsCutOffBefore) {
    const QMMarkerList::Markers markers = {{"Intro", 0}, {"Main", 1000}};
    const struct {
        const char *command;
        QMSoundSelection selection;
        QMMarkerList::Markers left;
    } cases[] = {
        {"cut:", {0, 300}, {{"Intro", 0}, {"Main", 700}}},
        {"cut:", {0, 1000}, {{"Main", 0}}},
        {"cut:", {0, 1500}, {{"Main", 0}}},
        {"cut:", {0, 4000}, {}},
        {"crop:", {1500, 2000}, {{"Main", 0}}},
        {"deleteAll:", {0, 1500}, {{"Main", 0}}},
    };
    for (const auto &[command, selection, left] : cases) {
        const auto track = steadyTrack(1, 4000);
        const auto document = QMSoundDocument::documentFromTracks({track}, {}, {}, markers);
        track->sound()->setSelection(selection);
        ASSERT_TRUE(perform(*document, command));
        EXPECT_EQ(document->markers()->markers(), left) << command << selection.end();
        if (command == std::string("cut:") && perform(*document, "paste:")) {
            EXPECT_EQ(document->markers()->markers(), markers) << "pasted " << selection.end();
            document->undoManager()->undo();
        }
        document->undoManager()->undo();
        EXPECT_EQ(document->markers()->markers(), markers) << "undone " << selection.end();
    }
}

TEST_F(Editing, AClipThatWasCutComesBackToItsPlace) {
    setSmartEdits(20);
    const std::pair<int64_t, bool> kinds[] = {{0, false}, {1000, false}, {1000, true}}; // of gaps
    for (int round = 0; round < 27; round++) {
        const int clip = round % 3;
        const auto [first, isFirstLocked] = kinds[round / 3 % 3];
        const auto [second, isSecondLocked] = kinds[round / 9];
        SCOPED_TRACE(testing::Message() << clip << ' ' << first << isFirstLocked << second << isSecondLocked);
        const int64_t starts[] = {0, 10'000 + first, 20'000 + first + second};
        const auto track = steadyTrack(1000, starts[2] + 10'000);
        track->metadata()->setValue(
            "QMGapsList",
            QVariantList{
                QVariantMap{{"pos", 10'000}, {"length", qlonglong(first)}, {"locked", isFirstLocked}},
                QVariantMap{{"pos", qlonglong(starts[1]) + 10'000},
                            {"length", qlonglong(second)},
                            {"locked", isSecondLocked}}});
        QMMarkerList::Markers markers;
        for (const int64_t start : starts)
            for (const int64_t place : {0, 5000, 10'000})
                markers.push_back({QString::number(markers.size()), start + place});
        const auto document = QMSoundDocument::documentFromTracks({track}, {}, {}, markers);
        const std::vector<QMGap> gaps = track->gaps();
        const std::vector<int16_t> samples = samplesOf(*track);
        const auto expectAll = [&] {
            EXPECT_EQ(track->offset(), 0);
            EXPECT_EQ(track->gaps(), gaps);
            EXPECT_EQ(samplesOf(*track), samples);
            EXPECT_EQ(document->markers()->markers(), markers);
        };
        track->sound()->setSelection({starts[clip], starts[clip] + 10'000});
        ASSERT_TRUE(perform(*document, "cut:"));
        ASSERT_TRUE(perform(*document, "paste:"));
        expectAll();
        document->undoManager()->undo();
        EXPECT_NE(track->gaps(), gaps) << "the clip is missing again";
        document->undoManager()->redo();
        expectAll();
    }
}

TEST_F(Editing, ACutPieceLeavesTheMarkersOfAnotherSound) {
    const auto from =
        QMSoundDocument::documentFromTracks({steadyTrack(1, 4000)}, {}, {}, {{"Marker 01", 500}});
    from->currentTrack()->sound()->setSelection({0, 1000});
    ASSERT_TRUE(perform(*from, "cut:"));
    const auto document =
        QMSoundDocument::documentFromTracks({steadyTrack(1, 4000)}, {}, {}, {{"Marker 01", 0}});
    document->currentTrack()->sound()->setSelection({0, 0});
    ASSERT_TRUE(perform(*document, "paste:"));
    EXPECT_THAT(document->markers()->markers(),
                ElementsAre(QMMarker{"Marker 01", 500}, QMMarker{"Marker 01", 1000}));

    // One that fills a gap exactly replaces none there, either.
    const auto track = document->currentTrack();
    track->metadata()->setValue("QMGapsList", QVariantList{QVariantMap{{"pos", 2000}, {"length", 1000}}});
    document->markers()->replaceMarkersWith({{"In the gap", 2500}});
    track->sound()->setSelection({2000, 2000});
    ASSERT_TRUE(perform(*document, "paste:"));
    EXPECT_THAT(document->markers()->markers(),
                ElementsAre(QMMarker{"In the gap", 2500}, QMMarker{"Marker 01", 2500}));
}

TEST_F(Editing, MarkersInAGapStayWhereTheyAre) {
    const QMMarkerList::Markers markers = {{"", 1500}, {"", 2000}, {"", 2500}, {"", 3000}};
    const auto track = steadyTrack(1, 4000);
    track->metadata()->setValue("QMGapsList", QVariantList{QVariantMap{{"pos", 1000}, {"length", 1000}}});
    const auto document = QMSoundDocument::documentFromTracks({track}, {}, {}, markers);
    track->sound()->setSelection({100, 300});
    ASSERT_TRUE(perform(*document, "cut:"));
    EXPECT_EQ(document->markers()->markers(), markers) << "no sound has moved there";
    track->sound()->setSelection({2300, 2500}); // as much as was cut, before a marker of the same name
    ASSERT_TRUE(perform(*document, "paste:"));
    EXPECT_EQ(document->markers()->markers(), markers);
    track->splitClip({3500, 3500});
    track->sound()->setSelection({2000, 3500}); // the clip behind the gap
    ASSERT_TRUE(perform(*document, "clear:"));
    EXPECT_THAT(document->markers()->markers(), ElementsAre(markers[0]));
}

TEST_F(Editing, CropsTheClipAlone) {
    const auto track = steadyTrack(1, 4000);
    track->metadata()->setValue("QMGapsList", QVariantList{QVariantMap{{"pos", 1000}, {"length", 100}},
                                                           QVariantMap{{"pos", 2000}, {"length", 0}}});
    const auto document = QMSoundDocument::documentFromTracks({track});
    track->sound()->setSelection({1300, 1500});
    ASSERT_TRUE(perform(*document, "crop:"));
    std::vector<int64_t> lengths;
    for (const QMClip &clip : track->content().clips())
        lengths.push_back(clip.length());
    EXPECT_THAT(lengths, ElementsAre(1000, 200, 2000));
    EXPECT_EQ(track->sound()->selection().length(), 200);

    const qint64 state = document->undoManager()->state();
    ASSERT_TRUE(perform(*document, "crop:"));
    EXPECT_EQ(document->undoManager()->state(), state) << "there was nothing to crop";
}

TEST_F(Editing, TakesSoundAndMarkersToAnotherDocument) {
    setSmartEdits(20);
    const QMSoundData data = noise(20'000, 2, 3);
    const auto document = QMSoundDocument::documentFromTracks({trackOf(data)}, {}, {{"QMBitdepth", 24}},
                                                              {{"A", 6000}, {"B", 100}});
    document->tracks()[0]->sound()->setSelection({5000, 8000});
    ASSERT_TRUE(perform(*document, "copyToNew:"));
    ASSERT_TRUE(perform(*document, "cutToNew:"));
    EXPECT_EQ(document->length(), 17'000);
    EXPECT_EQ(document->undoManager()->undoName(), "Cut");
    ASSERT_EQ(Documents::shared().all().size(), 3);
    for (size_t i = 1; i < 3; i++) {
        const auto other = std::static_pointer_cast<QMSoundDocument>(Documents::shared().all()[i]);
        EXPECT_LE(differences(samplesOf(*other->tracks()[0]), samplesOf(data.part(5000, 8000))), 2 * 2 * 441);
        EXPECT_EQ(other->bits(), 24);
        EXPECT_TRUE(other->isEdited());
        EXPECT_EQ(other->undoManager()->undoName(), "");
        ASSERT_EQ(other->markers()->markers().size(), 1);
        EXPECT_EQ(other->markers()->markers()[0].position, 1000);
    }
}

TEST_F(Editing, PastesWhereTheSoundWasCopiedFromInAnotherQuality) {
    setSmartEdits(20);
    const auto source = QMSoundDocument::documentFromTracks(
        {trackOf(dataOf<int16_t>(std::vector<int16_t>(48'000, 1000), 1, 48'000))}, {}, {}, {{"A", 24'000}});
    source->tracks()[0]->sound()->setSelection({12'000, 36'000});
    ASSERT_TRUE(perform(*source, "copy:"));
    const auto document = QMSoundDocument::documentFromTracks({steadyTrack(1000, 44'100, 2, 0)});
    document->tracks()[0]->sound()->setSelection({11'025, 11'025});
    ASSERT_TRUE(perform(*document, "paste:"));
    EXPECT_EQ(document->length(), 44'100 + 22'050);
    EXPECT_THAT(samplesOf(*document->tracks()[0]), Each(testing::AllOf(testing::Ge(997), testing::Le(1003))));
    ASSERT_EQ(document->markers()->markers().size(), 1);
    EXPECT_EQ(document->markers()->markers()[0].position, 2 * 11'025);
    document->tracks()[0]->sound()->setSelection({5000, 5000});
    ASSERT_TRUE(perform(*document, "pasteToNew:"));
    EXPECT_THAT(layoutOf(*document), ElementsAre(std::tuple(0, 66'150, 0), std::tuple(5000, 22'050, 0)));
    EXPECT_EQ(document->undoManager()->undoName(), "Paste to New Track");
    EXPECT_EQ(document->markers()->markers().size(), 2);
}

TEST_F(Editing, KeepsMusicInStereoOnANewTrackBesideAVoice) {
    const QMSoundData music = noise(1000, 2, 3);
    const auto source = QMSoundDocument::documentFromTracks({trackOf(music)});
    source->tracks()[0]->sound()->setSelection({0, 1000});
    ASSERT_TRUE(perform(*source, "copy:"));
    const auto document = QMSoundDocument::documentFromTracks({steadyTrack(1000, 500)});
    ASSERT_TRUE(perform(*document, "pasteToNew:"));
    ASSERT_EQ(document->tracks().size(), 2);
    EXPECT_EQ(samplesOf(*document->tracks()[1]), samplesOf(music));
}

TEST_F(Editing, PastesOverWhatIsThere) {
    struct Case {
        double smart;
        bool ducks;
        std::vector<int16_t> around; ///< before the paste, at its start, middle and end, behind it
    };
    for (const Case &each :
         {Case{0, false, {4000, 5000, 5000, 5000, 4000}}, Case{20, false, {4000, 4000, 5000, 4000, 4000}},
          Case{20, true, {4000, 4000, 3000, 4000, 4000}}}) {
        setSmartEdits(each.smart);
        platform::UserDefaults::standard().setValue(
            "QMPasteOver-Current",
            QVariantMap{{"duck", each.ducks}, {"duckingAmount", -6.0206}, {"duckingDuration", 20.0}});
        const auto source = steadyTrack(1000, 20'000), track = steadyTrack(4000, 30'000);
        const auto document = QMSoundDocument::documentFromTracks({source, track});
        document->setCurrentTrack(source);
        source->sound()->setSelection({5000, 15'000});
        ASSERT_TRUE(perform(*document, "copy:"));
        document->setCurrentTrack(track);
        track->sound()->setSelection({500, 700});
        ASSERT_TRUE(perform(*document, "pasteOver:"));
        click(dialogInFront(), "OK");
        perform(*document, {});
        EXPECT_EQ(document->undoManager()->undoName(), "Paste Over");
        const std::vector<int16_t> samples = samplesOf(*track);
        ASSERT_EQ(samples.size(), 30'000);
        const size_t places[] = {499, 500, 5500, 10'499, 10'500};
        for (size_t i = 0; i < 5; i++)
            EXPECT_NEAR(samples[places[i]], each.around[i], 10) << places[i] << " with " << each.smart;
        perform(*document, "undo:");
        EXPECT_THAT(samplesOf(*track), Each(4000));
        EXPECT_EQ(track->sound()->selection(), QMSoundSelection(500, 700));
    }
}

TEST_F(Editing, WaitsForOtherWorkOnTheTracks) {
    const QMSoundData data = noise(1000, 1, 5);
    const auto track = trackOf(data);
    const auto document = QMSoundDocument::documentFromTracks({track});
    const platform::Completion begun, end;
    platform::async([=] {
        EXPECT_TRUE(document->accessController()->access(10));
        begun.finish();
        end.wait();
        document->accessController()->releaseAccess();
    });
    begun.wait();
    for (const QMSoundSelection &range : {QMSoundSelection(100, 300), QMSoundSelection(400, 500)}) {
        track->sound()->setSelection(range);
        platform::perform({.command = "clear:"}, document.get());
    }
    track->sound()->setSelection({0, 500});
    EXPECT_EQ(document->length(), 1000);
    end.finish();
    perform(*document, {});
    EXPECT_EQ(samplesOf(*track),
              samplesOf(data.part(0, 100).joined(data.part(300, 400)).joined(data.part(500, 1000))))
        << "the sound that was selected when each command was given";

    document->addTrack(steadyTrack(1, 1000));
    document->setCurrentTrack(track);
    for (const char *command : {"convertToStereo:", "convertToStereo:", "deleteTrack:"})
        platform::perform({.command = command}, document.get());
    perform(*document, {});
    ASSERT_EQ(document->tracks().size(), 2);
    perform(*document, "undo:");
    EXPECT_EQ(document->tracks()[0], track) << "the others found their track replaced";
}

TEST_F(Editing, WorksOnWhatWasSelectedWhileTheUserGoesOn) {
    const QMSoundData data = noise(1'500'000, 2, 6);
    const QMSoundSelection range(500'000, 1'400'000, 1);
    const auto track = trackOf(data);
    const auto document = QMSoundDocument::documentFromTracks({track});
    const auto goOnDuring = [&](const char *command) {
        track->sound()->setSelection(range);
        platform::perform({.command = command}, document.get());
        while (!document->accessController()->beingAccessed() && track->sound()->selection() == range)
            QCoreApplication::processEvents();
        track->sound()->setSelection({10, 20});
        perform(*document, {});
    };
    std::vector<int16_t> silenced = samplesOf(data);
    for (auto frame = size_t(range.start()); frame < size_t(range.end()); frame++)
        silenced[2 * frame] = 0;
    goOnDuring("cut:");
    EXPECT_EQ(samplesOf(*track), silenced);
    EXPECT_EQ(document->undoManager()->undoName(), "Cut");
    goOnDuring("paste:");
    EXPECT_EQ(samplesOf(*track), samplesOf(data));
    goOnDuring("clear:");
    EXPECT_EQ(samplesOf(*track), silenced);
    EXPECT_EQ(document->undoManager()->undoName(), "Delete");
}

TEST_F(Editing, LeavesMarkersWhereAnEmptyTrackIsFilled) {
    const auto document = QMSoundDocument::documentFromTracks({steadyTrack(1, 1000)}, {}, {}, {{"A", 600}});
    document->currentTrack()->sound()->setSelection({100, 300});
    ASSERT_TRUE(perform(*document, "copy:"));
    ASSERT_TRUE(perform(*document, "newTrack:"));
    ASSERT_TRUE(perform(*document, "paste:"));
    EXPECT_EQ(document->currentTrack()->sound()->length(), 200);
    EXPECT_EQ(document->markers()->markers(), (QMMarkerList::Markers{{"A", 600}}));
}

TEST_F(Editing, ShowsARangeOfATrackAsATrack) {
    const auto track = trackOf(noise(1000, 1, 4));
    track->setOffset(100);
    track->metadata()->setValue("QMGapsList", QVariantList{QVariantMap{{"pos", 300}, {"length", 100}},
                                                           QVariantMap{{"pos", 600}, {"length", 50}}});
    track->volumes()->replaceVolumesWith({{0, 0}, {1000, 1}});
    const std::vector<int16_t> samples = samplesOf(*track);
    const auto proxy = QMTrackProxy::proxyForTrack(*track, 200, 900);
    EXPECT_EQ(proxy->offset(), 0);
    EXPECT_EQ(samplesOf(*proxy), std::vector(samples.begin() + 100, samples.begin() + 800));
    EXPECT_THAT(proxy->gaps(), ElementsAre(QMGap{200, 100}, QMGap{500, 50}));
    EXPECT_NEAR(proxy->volumes()->volumeAt(0), 0.1, 1e-3);
    EXPECT_NEAR(proxy->volumes()->volumeAt(699), 0.799, 1e-3);
    EXPECT_EQ(QMTrackProxy::proxyForTrack(*track, 50, 900)->offset(), 50);
    const auto behindGap = QMTrackProxy::proxyForTrack(*track, 450, 2000);
    EXPECT_EQ(behindGap->offset(), 50);
    EXPECT_EQ(behindGap->sound()->length(), 600);
    EXPECT_EQ(QMTrackProxy::proxyForTrack(*track, 2000, 3000)->sound()->length(), 0);
    EXPECT_EQ(samplesOf(*track), samples);
}

} // namespace
