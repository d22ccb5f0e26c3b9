#include "app/markers/QMMarkerCommands.h"

#include "framework/dialogs/QMSettingsDialog.h"
#include "platform/system/Files.h"
#include "tests/app/markers/MarkerWindow.h"
#include "tests/support/Judge.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::ElementsAreArray;
using Markers = QMMarkerList::Markers;

namespace {

struct MarkerCommands : MarkerWindow {
    /// Opens a dialog, changes its settings and ends it with OK.
    void perform(const QString &command, const QVariantMap &changes) const {
        ASSERT_TRUE(window->perform(command));
        auto *dialog = dynamic_cast<QMSettingsDialog *>(dialogInFront());
        ASSERT_TRUE(dialog);
        QVariantMap settings = dialog->defaultSettings();
        settings.insert(changes);
        dialog->doSetSettings(settings);
        click(dialog, "OK");
        do
            QCoreApplication::processEvents();
        while (platform::waitForBackground());
    }
    bool isEnabled(const QString &command) const {
        platform::CommandItem item{.command = command};
        return platform::commandState(item, window) == platform::CommandState::Enabled;
    }
};

TEST_F(MarkerCommands, WorkOnTheDocumentThatWasAskedWhateverIsInFront) {
    const auto other =
        QMSoundDocument::documentFromTracks({trackOf(dataOf<int16_t>({1, 2}))}, "Other", {}, before);
    activate(*other->window());
    ASSERT_EQ(QMSoundDocument::current(), other);
    platform::perform({.command = "clearAllMarkers:"}, document.get());
    EXPECT_TRUE(markers().empty());
    EXPECT_THAT(other->markers()->markers(), ElementsAreArray(before));
    other->close();
}

TEST_F(MarkerCommands, GenerateMarkersAtEqualDistances) {
    document->markers()->replaceMarkersWith({});
    perform("generateMarkers:", {{"equallySpaced", true},
                                 {"markerName", "Song 09, live"},
                                 {"colorIndex", 4},
                                 {"firstMarker", 41'000},
                                 {"intervalMarkers", 200'000}});
    EXPECT_THAT(markers(),
                ElementsAre(QMMarker{"Song 09, live", 41'000, 4}, QMMarker{"Song 10, live", 241'000, 4}));
    EXPECT_EQ(undoName(), "Add Markers");
    undo();
    EXPECT_TRUE(markers().empty());
}

TEST_F(MarkerCommands, DontMakeThousandsOfMarkersByAccident) {
    const auto track = QMTrack::trackForSound(QMSound::soundWithSilenceOfQuality({44100, 2, 1}, 300'000'000));
    document->addTrack(track);
    perform("generateMarkers:", {{"equallySpaced", true}, {"intervalMarkers", 199}});
    // Closes the message. The dialog stays open behind it.
    click(dialogInFront(), "OK");
    auto *dialog = dynamic_cast<QMSettingsDialog *>(dialogInFront());
    ASSERT_TRUE(dialog) << "It stays open";
    dialog->cancel();
    perform("generateMarkers:", {{"equallySpaced", true}, {"intervalMarkers", 299}});
    click(dialogInFront(), "OK");
    dynamic_cast<QMSettingsDialog *>(dialogInFront())->cancel();
    EXPECT_EQ(markers().size(), 3) << "a million is too many";

    perform("generateMarkers:", {{"equallySpaced", true}, {"intervalMarkers", 4000}});
    click(dialogInFront(), "Cancel");
    EXPECT_EQ(markers().size(), 3);
    perform("generateMarkers:", {{"equallySpaced", true}, {"intervalMarkers", 4000}});
    click(dialogInFront(), "Add Markers");
    EXPECT_EQ(markers().size(), 75'003);
}

TEST_F(MarkerCommands, GenerateMarkersInSilences) {
    std::vector<int16_t> samples(size_t(length), 8000);
    std::fill_n(samples.begin() + 100'000, 60'000, int16_t(3000));
    std::fill_n(samples.begin() + 200'000, 40'000, int16_t(0));
    std::fill_n(samples.begin() + 391'000, 50'000, int16_t(0));
    const auto track = trackOf(dataOf(samples));
    document->addTrack(track);
    document->markers()->replaceMarkersWith({});
    track->setOffset(1000);
    perform("generateMarkers:", {{"markerName", "Gap"}}); // by default, below -20 dB for a second
    EXPECT_THAT(markers(), ElementsAre(QMMarker{"Gap", 131'000, 0}, QMMarker{"Gap", 417'000, 0}));
    undo();
    select(200'000, 400'000);
    perform("generateMarkers:", {{"markerName", "Gap"}, {"minimalLength", 30'000}, {"silenceLevel", -60.0F}});
    EXPECT_THAT(markers(), ElementsAre(QMMarker{"Gap", 221'000, 0}));
}

TEST_F(MarkerCommands, ModifyTheMarkersInWhatIsSelected) {
    struct Case {
        QVariantMap settings;
        Markers expected;
    };
    const QVariantMap grid = {{"changeLocation", true}};
    const auto with = [](QVariantMap settings, const QVariantMap &more) {
        settings.insert(more);
        return settings;
    };
    for (const Case &each :
         std::vector<Case>{{{{"changeName", true}, {"markerName", "Take 9"}},
                            {{"Take 9", 100'001, 1}, {"Take 10", 200'002, 2}, before[2]}},
                           {{{"changeColor", true}, {"colorIndex", 5}},
                            {{"Verse", 100'001, 5}, {"Chorus", 200'002, 5}, before[2]}},
                           {with(grid, {{"markerFrequency", 2.0}, {"markerFrequencyType", 1}}),
                            {{"Verse", 88'200, 1}, {"Chorus", 176'400, 2}, before[2]}},
                           // 120.3 beats a minute: the lines of the grid lie between the frames
                           {with(grid, {{"markerFrequency", 120.3 / 60}, {"markerFrequencyType", 2}}),
                            {{"Verse", 109'975, 1}, {"Chorus", 197'955, 2}, before[2]}},
                           // there is no line of the grid beyond the end of the sound
                           {with(grid, {{"markerFrequency", 300'000.0}, {"markerFrequencyType", 0}}),
                            {{"Verse", 0, 1}, before[2], {"Chorus", 300'000, 2}}}}) {
        select(0, 200'002);
        perform("modifyMarkers:", each.settings);
        Markers expected = each.expected;
        std::ranges::stable_sort(expected, {}, &QMMarker::position);
        EXPECT_THAT(markers(), ElementsAreArray(expected));
        EXPECT_EQ(undoName(), "Modify Markers");
        undo();
        ASSERT_THAT(markers(), ElementsAreArray(before));
    }
    perform("modifyMarkers:", with(grid, {{"markerFrequency", 0.5}, {"markerFrequencyType", 0}}));
    click(dialogInFront(), "OK");
    dynamic_cast<QMSettingsDialog *>(dialogInFront())->cancel();
    EXPECT_THAT(markers(), ElementsAreArray(before)) << "a grid finer than the samples";
}

TEST_F(MarkerCommands, ClearMarkersBothEndsIncluded) {
    const auto first = document->currentTrack();
    first->changeOffset(1000);
    select(199'002, 299'003);
    EXPECT_TRUE(isEnabled("clearMarkersInSelection:"));
    window->perform("clearMarkersInSelection:");
    EXPECT_THAT(markers(), ElementsAre(before[0]));
    EXPECT_FALSE(isEnabled("clearMarkersInSelection:"));
    EXPECT_FALSE(isEnabled("modifyMarkers:"));
    select(0, 0);
    EXPECT_TRUE(isEnabled("modifyMarkers:"));
    undo();
    window->perform("clearAllMarkers:");
    EXPECT_TRUE(markers().empty());
    EXPECT_FALSE(isEnabled("exportMarkers:"));
    undo();
    EXPECT_EQ(markers().size(), 3);
}

/// Another program splits a sound at the exported markers, and the editor reads the cue sheet of that
/// program.
TEST_F(MarkerCommands, ExchangeMarkersWithOtherPrograms) {
    const QTemporaryDir folder;
    document->markers()->replaceMarkersWith({{"Intro", 0}, {"Verse", 588 * 250, 1}, {"End", 588 * 500, 2}});
    const Markers exported = markers();
    document->setName("Song 1.5");
    window->perform("exportMarkers:");
    auto *panel = qobject_cast<QFileDialog *>(dialogInFront());
    ASSERT_TRUE(panel);
    EXPECT_EQ(panel->findChild<QLineEdit *>()->text(), "Song 1.5 (Markers).cue");
    const QString sheet = folder.filePath("markers.cue");
    panel->selectFile(sheet);
    panel->findChild<QLineEdit *>()->setText(sheet);
    click(panel, "Save");

    const QString wave = folder.filePath("sound.wav");
    outputOf("sox", {"-n", "-r", "44100", "-c", "2", "-b", "16", wave, "synth", "10", "sine", "440"});
    outputOf("shnsplit", {"-q", "-f", sheet, "-d", folder.path(), "-t", "%t", wave});
    const std::pair<const char *, int> parts[] = {
        {"Intro", 250 * 588}, {"Verse", 250 * 588}, {"End", 250 * 588}};
    for (const auto &[name, frames] : parts)
        EXPECT_EQ(outputOf("soxi", {"-s", folder.filePath(QString(name) + ".wav")}).toInt(), frames) << name;

    document->markers()->replaceMarkersWith({});
    window->perform("importMarkers:");
    panel = qobject_cast<QFileDialog *>(dialogInFront());
    ASSERT_TRUE(panel);
    panel->findChild<QLineEdit *>()->setText(sheet);
    click(panel, "Open");
    EXPECT_THAT(markers(), ElementsAreArray(exported));
    EXPECT_EQ(undoName(), "Add Markers");
}

TEST_F(MarkerCommands, NameASheetAfterTheAlbumAndRefuseWhatIsNone) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("markers.cue");
    const QMMarkerCommands commands(*document);
    document->setMetadata({{"QMAlbum", "Live"}, {"QMAlbumTitle", "Old"}});
    commands.exportMarkersTo(path);
    EXPECT_TRUE(platform::readFile(path)->startsWith("TITLE \"Live\"\nFILE \"Song.wav\" AIFF\n"));
    ASSERT_TRUE(platform::writeFile(path, "TRACK 01 \xff\nINDEX 01 00:00:00\n"));
    commands.importMarkersFrom(path);
    EXPECT_THAT(markers(), ElementsAreArray(before)) << "it is no text";
    ASSERT_TRUE(comesTrue([] { return dialogInFront(); })) << "the user is told";
    dialogInFront()->close();
}

} // namespace
