/*
 * The tests apply fades and crossfades to sounds with known samples and compare the result with
 * values worked out by hand or by a short formula. The fades run over constant sound, so each
 * sample of the result is the factor itself. The crossfades run over sounds that count their
 * frames, so each value tells which frames were mixed and in what share. Smart edits and the
 * fading curve are global settings that outlast a test, which is why tests set those they depend
 * on before they apply an action.
 */
#include "app/effects/Fades.h"
#include "app/effects/Crossfades.h"
#include "framework/effects/QMFadingsEffect.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/effects/Applying.h"

#include <cmath>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::FloatEq;
using testing::Pointwise;

// The value goes into the standard user defaults and stays there after the test, so tests that
// expect straight ramps set Linear themselves.
static void setCurve(int type) { platform::UserDefaults::standard().setValue("QMFadingType", type); }

TEST(Fades, GoFrameByFrame) {
    const std::vector<float> four(4, 1), ten(10, 1);
    setCurve(QMFadingsEffect::Linear);
    // The factor of frame i is i / 4, so a fade in ends at 0.75: the full level would belong to
    // the first frame behind the range.
    EXPECT_THAT(changed(QMFadingsAction("in", QMFadingsEffect::Linear), {}, four),
                ElementsAre(0, 0.25, 0.5, 0.75));
    EXPECT_THAT(changed(QMFadingsAction("out", QMFadingsEffect::Linear), {}, four),
                ElementsAre(1, 0.75, 0.5, 0.25));
    EXPECT_THAT(changed(QMRampAction(), {{"startLevel", 100.0}, {"endLevel", 0.0}}, four),
                ElementsAre(1, 0.75, 0.5, 0.25));
    // Levels are in percent and may exceed 100. From 50 to 250 over four frames is a step of 0.5
    // per frame, and 2.5 would come only with a fifth frame.
    EXPECT_THAT(changed(QMRampAction(), {{"startLevel", 50.0}, {"endLevel", 250.0}}, four),
                ElementsAre(0.5, 1, 1.5, 2));
    // Durations are in seconds, so this is four frames at 44100 Hz. The fade out covers the last
    // four of the ten frames, 6 to 9, and starts with a factor of 1, which leaves the values 0.75,
    // 0.5 and 0.25 at the end.
    EXPECT_THAT(changed(QMSymmetricFadeAction(), {{"duration", 4 / 44100.0}}, ten),
                ElementsAre(0, 0.25, 0.5, 0.75, 1, 1, 1, 0.75, 0.5, 0.25));
}

/// Smart edits, which fade over at their ends, have no influence on fades.
TEST(Fades, ChangeNothingBesideTheirRange) {
    setSmartEdits(20);
    const auto track = trackOf(dataOf(std::vector<float>(10'000, 1)));
    QMFadingsAction fade("out", QMFadingsEffect::Linear);
    ASSERT_TRUE(apply(fade, *track, {4000, 6000}));
    const std::vector<float> samples = floatsOf(*track);
    // Inside the range, frame 4000 still has the factor 1, frame 5000 has 0.5 and frame 5999 has 1
    // / 2000. Frame 6000 is back at 1 without any transition.
    for (size_t i = 0; i < samples.size(); i++)
        ASSERT_FLOAT_EQ(samples[i], i < 4000 || i >= 6000 ? 1 : float(6000 - i) / 2000) << i;
}

namespace {

/// A sound with an undo manager, in which each sample has the number of its frame.
struct Counting {
    explicit Counting(size_t frames) {
        std::vector<float> samples(frames);
        // Floats hold whole numbers of this size exactly, so unchanged frames can be compared
        // without a tolerance.
        for (size_t i = 0; i < frames; i++)
            samples[i] = float(i);
        track = trackOf(dataOf(samples));
        undo = std::make_shared<QMUndoManager>(track->accessController());
        track->setUndoManager(undo);
    }
    std::shared_ptr<QMTrack> track;
    std::shared_ptr<QMUndoManager> undo;
};

} // namespace

TEST(Crossfades, PutOneStretchOverTheOther) {
    setSmartEdits(20);
    setCurve(QMFadingsEffect::Linear);
    // Turns a number of frames into the setting in seconds that the actions take.
    const auto seconds = [](int frames) { return QVariantMap{{"duration", frames / 44100.0}}; };
    QMTransitionAction left(QMTransitionAction::Left), right(QMTransitionAction::Right);
    QMCrossfadeAction around;
    QMLoopCrossfadeAction loop;
    // In the first case the 400 selected frames from 600 fade in over the 400 frames before them,
    // which fade out from 200. The mix lies at 200 to 600, and frames 600 to 1000 are removed. In
    // the fifth case only 100 frames follow the position 1900, so the crossfade shrinks from 300
    // frames to 100. In the loop the last 300 frames fade out over the first 300, so that the end
    // at 1700 leads on to the start.
    const struct {
        QMStandardBatchAction &action;
        QMSoundSelection selected;
        QVariantMap settings;
        size_t out, in, place; ///< where the parts that fade out and in began, and where they are now
        QMSoundSelection cut;  ///< the range that the action removes
        QMSoundSelection now;  ///< the selection after the action
    } cases[] = {
        {left, {600, 1000}, {}, 200, 600, 200, {600, 1000}, {200, 600}},
        {left, {400, 800}, {}, 0, 400, 0, {400, 800}, {0, 400}},
        {right, {1000, 1500}, {}, 1000, 1500, 1000, {1500, 2000}, {1000, 1500}},
        {around, {900, 900}, seconds(300), 600, 900, 600, {900, 1200}, {600, 900}},
        {around, {1900, 1900}, seconds(300), 1800, 1900, 1800, {1900, 2000}, {1800, 1900}},
        {loop, {0, 2000}, seconds(300), 1700, 0, 0, {1700, 2000}, {0, 1700}},
    };
    for (const auto &[action, selected, settings, out, in, place, cut, now] : cases) {
        SCOPED_TRACE(action.title().toStdString());
        const Counting sound(2000);
        sound.track->sound()->setSelection(selected);
        const auto markers = std::make_shared<QMMarkerList>();
        // Twenty markers, from 50 to 1950, each named after its first position, so that the check
        // below can tell where it came from.
        for (int frame = 50; frame < 2000; frame += 100)
            markers->addMarker({QString::number(frame), frame});
        sound.track->setFollower([&](const QMTrackEdit &edit) { edit.moveMarkers(*markers, false); });
        ASSERT_TRUE(apply(action, *sound.track, selected, settings));
        // The follower refers to the local markers and would move them again on the undo below, so
        // it is taken off first.
        sound.track->setFollower({});
        // Starts from the old sound without the removed range. The mix lies before that range in
        // each case, so its indices are not shifted by the removal.
        std::vector<float> expected;
        for (size_t i = 0; i < 2000; i++)
            if (int64_t(i) < cut.start() || int64_t(i) >= cut.end())
                expected.push_back(float(i));
        const auto length = size_t(cut.length());
        for (size_t i = 0; i < length; i++) {
            // In the first case, i = 100 gives a share of 0.25, so frame 300 becomes 300 * 0.75 +
            // 700 * 0.25 = 400.
            const float share = float(i) / float(length);
            expected[place + i] = float(out + i) * (1 - share) + float(in + i) * share;
        }
        EXPECT_THAT(floatsOf(*sound.track), Pointwise(testing::FloatNear(0.001F), expected));
        EXPECT_EQ(sound.track->sound()->selection(), now);
        EXPECT_EQ(markers->markers().size(), 20);
        for (const QMMarker &marker : markers->markers()) {
            // Markers in the removed range go with their sound into the mix, and those behind it
            // move up by its length. In the first case the marker 650 goes to 250 and the marker
            // 1050 to 650, while 250 stays.
            const int64_t frame = marker.name.toInt(), behind = frame < cut.end() ? 0 : cut.length();
            const bool isOver = cut.start() <= frame && frame < cut.end();
            EXPECT_EQ(marker.position, isOver ? int64_t(place) + frame - cut.start() : frame - behind)
                << frame;
        }

        sound.undo->breakGroup();
        // The crossfade and the removal have to come back together, so a single undo must restore
        // all 2000 frames and leave nothing more to undo.
        sound.undo->undo();
        EXPECT_FALSE(sound.undo->canUndo()) << "it is one step";
        EXPECT_EQ(floatsOf(*sound.track), floatsOf(*Counting(2000).track));
    }
}

/// Neither the jump back to the start of the loop nor the edges of the crossfade make a click.
TEST(Crossfades, MakeALoopThatNeverClicks) {
    setSmartEdits(20);
    setCurve(QMFadingsEffect::Linear);
    std::vector<float> samples(44'100);
    // The steepest step of this wave between two frames is 0.5 / 30, about 0.0167. The limit of
    // 0.02 below lies just above it, so a jump that is hardly larger than the wave's own steps
    // fails.
    for (size_t i = 0; i < samples.size(); i++)
        samples[i] = float(0.5 * std::sin(double(i) / 30));
    QMLoopCrossfadeAction loop;
    const auto track = trackOf(dataOf(samples));
    ASSERT_TRUE(apply(loop, *track, {10'050, 30'000}, {{"duration", 0.1}}));
    const QMSoundSelection selected = track->sound()->selection();
    const std::vector<float> made = floatsOf(*track);
    // A tenth of a second is 4410 frames, which are taken off the end: 30000 - 4410 = 25590.
    ASSERT_EQ(selected, QMSoundSelection(10'050, 25'590));
    EXPECT_EQ(made.size(), samples.size() - 4410);
    EXPECT_NEAR(made[size_t(selected.start())], made[size_t(selected.end()) - 1], 0.02);
    // This includes both seams of the edit: the frame before the loop now meets sound from near
    // its end, and old frame 30000 follows the shortened loop.
    for (size_t i = 1; i < made.size(); i++)
        ASSERT_NEAR(made[i], made[i - 1], 0.02) << i;
}

/// Clips of two takes that touch are what crossfades are used for most.
TEST(Crossfades, JoinTouchingClips) {
    setSmartEdits(0);
    setCurve(QMFadingsEffect::Linear);
    QMCrossfadeAction around;
    const QVariantMap settings{{"duration", 300 / 44100.0}};
    const Counting whole(2000), split(2000);
    // Splits the sound at the very position of the crossfade, so that the mix needs frames of both
    // clips.
    split.track->splitClip({900, 900});
    ASSERT_TRUE(apply(around, *whole.track, {900, 900}, settings));
    ASSERT_TRUE(apply(around, *split.track, {900, 900}, settings));
    EXPECT_EQ(floatsOf(*split.track), floatsOf(*whole.track));
    EXPECT_TRUE(split.track->gaps().empty());
}

TEST(Crossfades, SayWhatIsMissing) {
    QMTransitionAction left(QMTransitionAction::Left), right(QMTransitionAction::Right);
    QMCrossfadeAction around;
    QMLoopCrossfadeAction loop;
    // Each selection asks for slightly or far too much. The left transition over 599 to 1200 needs
    // 601 frames before it but has 599, and the right one needs 501 after it but has 499.
    const struct {
        QMStandardBatchAction &action;
        QMSoundSelection selected;
        QString start;
    } cases[] = {{left, {599, 1200}, "There is too little sound before the selection."},
                 {right, {1000, 1501}, "There is too little sound after the selection."},
                 {around, {100, 100}, "There is too little sound around"},
                 {loop, {0, 2000}, "The selection has to be at least twice"}};
    for (const auto &[action, selected, start] : cases) {
        const Counting sound(2000);
        const auto done = apply(action, *sound.track, selected);
        // The error may be read only once it is known that the action failed, so this check has to
        // end the test otherwise.
        ASSERT_FALSE(done);
        EXPECT_TRUE(done.error().text.startsWith(start)) << done.error().text.toStdString();
        // A refused action must not leave an empty step that the user could undo.
        EXPECT_FALSE(sound.undo->canUndo());
    }
}
