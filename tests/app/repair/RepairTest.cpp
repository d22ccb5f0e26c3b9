#include "app/repair/CrackFinder.h"
#include "app/repair/QMRepairCentre.h"
#include "framework/controls/QMDisplaySlider.h"
#include "framework/effects/QMActionController.h"
#include "framework/services/QMTaskController.h"
#include "tests/app/document/Editing.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Hands.h"

#include <cmath>

void loadRepair();
void loadWindow();

static constexpr int64_t Second = 44'100;

/// Returns samples of a chord in both channels.
static std::vector<float> chord(int64_t frames) {
    std::vector<float> samples;
    for (int64_t i = 0; i < frames; i++)
        for (int channel = 0; channel < 2; channel++)
            samples.push_back(
                float(0.2 * std::sin(double(i) / 30) + 0.05 * std::sin(double(i) / 9 + channel)));
    return samples;
}

static void addClick(std::vector<float> &samples, int64_t frame, int channel, float height = 0.2F) {
    for (int64_t i = frame; i < frame + 10; i++)
        samples[size_t(2 * i + channel)] += i % 2 ? height : -height;
}

static std::optional<QMSoundSelection> find(const std::vector<float> &samples, int64_t from,
                                            double sensitivity = 0) {
    return findCrack(dataOf(samples, 2), from, sensitivity, *QMTaskController::taskWithName("")).value();
}

static bool holds(const std::optional<QMSoundSelection> &found, int64_t frame) {
    return found && found->start() <= frame && frame + 10 <= found->end() && found->length() < Second / 100;
}

TEST(CrackFinder, FindsOneAfterTheOther) {
    std::vector<float> samples = chord(60 * Second);
    EXPECT_FALSE(find(samples, 0));
    const int64_t places[] = {Second, 2 * Second, 30 * Second, 59 * Second};
    for (const int64_t place : places)
        addClick(samples, place, int(place / Second % 2));
    int64_t from = 0;
    for (const int64_t place : places) {
        const auto found = find(samples, from);
        ASSERT_TRUE(holds(found, place)) << place;
        from = found->end();
    }
    EXPECT_FALSE(find(samples, from));
    EXPECT_TRUE(holds(find(samples, Second - 50), Second)) << "close behind the last one";
}

TEST(CrackFinder, FindsFainterOnesIfWanted) {
    std::vector<float> samples = chord(2 * Second);
    addClick(samples, Second, 0, 0.002F);
    EXPECT_FALSE(find(samples, 0, -1));
    EXPECT_TRUE(holds(find(samples, 0, 1), Second));
}

TEST(CrackFinder, TakesNoRoundingForClicks) {
    std::vector<float> samples(size_t(4 * Second));
    samples[size_t(2 * Second)] = 1 / 32768.0F;
    EXPECT_FALSE(find(samples, 0));
}

namespace {

/// Tests with a record that has two clicks, one of them in the right channel only, and with the repair
/// centre.
struct RepairCentreTest : testing::Test {
    RepairCentreTest() {
        [[maybe_unused]] static const bool loaded = (loadRepair(), loadWindow(), true);
        setSmartEdits(10);
        std::vector<float> samples = music;
        addClick(samples, Second, 0);
        addClick(samples, Second, 1);
        addClick(samples, 2 * Second, 1);
        document = QMSoundDocument::documentFromTracks({trackOf(dataOf(samples, 2))});
        document->showWindow();
        activate(*document->window());
        activate(centre);
    }
    ~RepairCentreTest() override { closeAll(); }

    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(&centre, key, modifiers);
        do
            QCoreApplication::processEvents();
        while (platform::waitForBackground());
    }
    QMSoundSelection selected() const { return document->currentTrack()->sound()->selection(); }
    /// Returns the largest error that is left in a channel.
    float errorIn(int channel) const {
        std::vector<float> samples(music.size());
        document->currentTrack()->sound()->readData(samples.data(), 0, int64_t(samples.size()) / 2);
        float error = 0;
        for (size_t i = size_t(channel); i < samples.size(); i += 2)
            error = std::max(error, std::abs(samples[i] - music[i]));
        return error;
    }

    /// Returns the largest step between two samples that a key plays. The steps of the music stay below 0.3,
    /// even where a part of it is late.
    float roughnessOf(Qt::Key key) {
        std::vector<float> &played = devices.played("speaker", 0);
        played.clear();
        QTest::keyClick(&centre, key);
        const auto hasEnded = [&] { // a second ago
            QTest::qWait(5);
            devices.run(0.1);
            const auto last = std::ranges::find_if(played.rbegin(), played.rend(), std::identity());
            return last != played.rend() && last - played.rbegin() > Second;
        };
        EXPECT_TRUE(comesTrue(hasEnded));
        float roughness = 0;
        for (size_t i = 1; i < played.size(); i++)
            roughness = std::max(roughness, std::abs(played[i] - played[i - 1]));
        return roughness;
    }

    FakeDevices devices;
    const std::vector<float> music = chord(3 * Second);
    std::shared_ptr<QMSoundDocument> document;
    QMRepairCentre centre;
};

} // namespace

TEST_F(RepairCentreTest, CleansARecordWithoutTheMouse) {
    press(Qt::Key_N);
    ASSERT_TRUE(holds(selected(), Second));
    press(Qt::Key_R, Qt::ShiftModifier);
    EXPECT_LT(errorIn(0), 0.02);
    press(Qt::Key_N);
    ASSERT_TRUE(holds(selected(), 2 * Second));
    press(Qt::Key_T); // chooses the wrong channel
    EXPECT_GT(errorIn(1), 0.1);
    press(Qt::Key_B);
    EXPECT_LT(errorIn(1), 0.02);
    EXPECT_EQ(selected().mask(), QMSoundSelection::AllChannels) << "for what comes next";

    const QMRecordedAction last = QMActionController::sharedInstance().actions().last();
    EXPECT_EQ(last.selector, "interpolateWithType:");
    EXPECT_EQ(last.arguments, QVariantList{2});
    press(Qt::Key_Z);
    EXPECT_GT(errorIn(1), 0.1);
    press(Qt::Key_Z, Qt::ShiftModifier);
    EXPECT_LT(errorIn(1), 0.02);
}

TEST_F(RepairCentreTest, SearchesAllWhenAllIsSelected) {
    document->currentTrack()->sound()->selectAll();
    press(Qt::Key_N);
    EXPECT_TRUE(holds(selected(), Second));
}

TEST_F(RepairCentreTest, PlaysARepairBeforeItIsMade) {
    press(Qt::Key_N);
    EXPECT_GT(roughnessOf(Qt::Key_O), 0.3);
    const float repaired = roughnessOf(Qt::Key_P);
    EXPECT_GT(repaired, 0);
    EXPECT_LT(repaired, 0.3);
    EXPECT_GT(errorIn(0), 0.1);

    press(Qt::Key_2);
    EXPECT_GT(roughnessOf(Qt::Key_P), 0.3);
    platform::perform({.command = "convertToMono:"}, document.get());
    press(Qt::Key_Escape);
    EXPECT_LT(roughnessOf(Qt::Key_P), 0.3) << "there is no right channel";
}

TEST_F(RepairCentreTest, OnlyATrackInOnePieceCanBeTrimmed) {
    platform::CommandItem trim{.command = "trimSilence:"};
    EXPECT_EQ(platform::commandState(trim, document.get()), platform::CommandState::Enabled);
    document->currentTrack()->sound()->setSelection({Second, Second});
    platform::perform({.command = "insertGap:"}, document.get());
    EXPECT_EQ(platform::commandState(trim, document.get()), platform::CommandState::Disabled);
}

TEST_F(RepairCentreTest, MovesWhileTheShuttleIsHeld) {
    auto *shuttle = centre.findChild<QMDisplaySlider *>();
    QTest::keyPress(shuttle, Qt::Key_PageUp);
    EXPECT_TRUE(comesTrue([&] { return selected().start() > 50; }));
    QTest::keyRelease(shuttle, Qt::Key_PageUp);
    const QMSoundSelection reached = selected();
    QTest::qWait(100);
    EXPECT_EQ(selected(), reached);
}
