/*
 * Checks how the transport keeps its play head in step with a player, skips, reports starts and
 * stops to its delegate and shows the position as text. The transport plays a ramp on fake
 * devices, so recorded samples can be turned back into positions and compared with the play head.
 * The players are mostly started and stopped directly, which shows that the transport follows them
 * without being told.
 */
#include "app/document/QMPlaybackController.h"

#include "framework/controls/QMSoundUnitManager.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Playing.h"
#include "tests/support/StoppedClock.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;

namespace {

class Document : public QMPlaybackDelegate {
public:
    explicit Document(QMPlaybackController &transport) : _transport(transport) {
        transport.setDelegate(this);
    }
    void startPlay() override { _starts++; }
    // The position is read during the call, so the list also shows that the play head is already
    // in its final place when the delegate hears of the stop.
    void stopPlay() override { stops.push_back(_transport.playerPos()); }

    int starts() const { return _starts; }
    std::vector<int64_t> stops; ///< positions of the play head at each stop

private:
    QMPlaybackController &_transport;
    int _starts = 0;
};

constexpr int64_t Length = 480'000;

/// A transport that plays a range of a ramp.
struct Transport : QMPlaybackController {
    Transport(int64_t first, int64_t last) {
        setRate(48000);
        setPlayer(playerOf({ramp(Length)}, {first, last}));
        setFirstPos(first);
        setLastPos(last);
    }
};

/// Returns the position in the ramp of a frame, counted from the first frame that isn't silent.
double placeAfterSilence(const std::vector<float> &played, int64_t frames) {
    const auto first = std::ranges::find_if(played, [](float sample) { return sample != 0; });
    return double(first[frames]) * Length;
}

// Frames to pass over before measuring. While the sound is fading in, samples are too small and
// would point to an earlier place.
constexpr int64_t Fade = 500;

} // namespace

TEST(QMPlaybackController, RestsWhereTheSoundStoppedAndReturnsFromTheEnd) {
    FakeDevices devices;
    Transport transport(1000, 60'000);
    Document document(transport);
    const auto player = transport.player();
    // This refers to the device's own recording, so clearing it below lets the next run be
    // measured alone.
    std::vector<float> &played = devices.played("speaker", 0);
    transport.fastRewind();
    EXPECT_EQ(transport.playerPos(), 0);
    EXPECT_EQ(transport.playName(), "Play");

    ASSERT_TRUE(player->start());
    EXPECT_EQ(transport.playName(), "Stop");
    run(devices, *player, 0.3);
    // 0.3 seconds are 14,400 frames, which from 1000 lead to 15,400.
    EXPECT_TRUE(comesTrue([&] { return transport.playerPos() >= 15'400; })) << "follows";
    stop(devices, *player);
    EXPECT_NEAR(placeAfterSilence(played, Fade), 1000 + Fade, 1) << "0 is not in the range";
    const int64_t stopped = transport.playerPos();
    // Without the silence at its end, the recording is as long as the sound that was heard, so the
    // play head must rest where the sound broke off and not where the device stopped.
    while (played.back() == 0)
        played.pop_back();
    EXPECT_NEAR(double(stopped), 1000 + double(played.size()), 3);

    played.clear();
    ASSERT_TRUE(player->start());
    run(devices, *player, 0.1);
    EXPECT_NEAR(placeAfterSilence(played, Fade), double(stopped + Fade), 1);
    devices.runWhile([&] { EXPECT_TRUE(comesTrue([&] { return !transport.isPlaying(); })); });
    EXPECT_EQ(document.starts(), 2);
    // The first stop was made by hand and stays in place. The second came at the end of the range
    // and went back to its first frame, where the third run begins.
    EXPECT_THAT(document.stops, testing::ElementsAre(stopped, 1000));

    played.clear();
    ASSERT_TRUE(player->start());
    run(devices, *player, 0.1);
    EXPECT_NEAR(placeAfterSilence(played, Fade), 1000 + Fade, 1);
    stop(devices, *player);
}

TEST(QMPlaybackController, SkipsWhileAButtonIsHeld) {
    FakeDevices devices;
    Transport transport(0, Length);
    transport.fastForward();
    EXPECT_EQ(transport.playerPos(), 0) << "it doesn't play";
    ASSERT_TRUE(transport.player()->start());
    run(devices, *transport.player(), 0.1);

    const int64_t before = transport.player()->position();
    // With the clock stopped, time passes only through clock.pass, so the number of skips doesn't
    // depend on the speed of the machine.
    const StoppedClock clock;
    for (int calls = 0; calls < 10; calls++) {
        transport.fastForward();
        clock.pass(10ms);
    }
    // Ten calls at 0 to 90 ms give three skips of 28,800 frames, or 0.6 seconds each. This fits
    // skips at 0, 40 and 80 ms, with the calls between them ignored.
    EXPECT_EQ(transport.playerPos(), before + 3 * 28'800);

    const auto afterPause = [&](auto skip) {
        run(devices, *transport.player(), 0.05);
        // 41 ms are enough for the next call to count again.
        clock.pass(41ms);
        const int64_t position = transport.player()->position();
        (transport.*skip)();
        return transport.playerPos() - position;
    };
    EXPECT_EQ(afterPause(&QMPlaybackController::fastRewind), -33'600);
    // A step back of 33,600 frames from near 10,000 would end below zero, so it stops at 0.
    transport.setPlayerPos(10'000);
    afterPause(&QMPlaybackController::fastRewind);
    EXPECT_EQ(transport.playerPos(), 0);

    // Fewer than 28,800 frames remain, so the skip passes the end. Playback then finishes as usual
    // and returns to the first frame.
    transport.setPlayerPos(Length - 10'000);
    afterPause(&QMPlaybackController::fastForward);
    devices.runWhile([&] { EXPECT_TRUE(comesTrue([&] { return !transport.isPlaying(); })); });
    EXPECT_EQ(transport.playerPos(), 0) << "behind the end";
}

TEST(QMPlaybackController, HasNothingToDoWithAPlayerThatWasReplaced) {
    FakeDevices devices;
    Transport transport(0, Length);
    Document document(transport);
    const auto old = transport.player();
    ASSERT_TRUE(old->start());
    transport.setPlayerVolume(0.5F);
    devices.runWhile([&] { transport.setPlayer(playerOf({ramp(Length)}, {0, Length})); });
    EXPECT_FALSE(old->isPlaying());
    EXPECT_EQ(transport.player()->volume(), 0.5F);

    ASSERT_TRUE(transport.player()->start());
    // The old player can still be played by itself, but the transport must not count it. The two
    // starts are the first one and that of the new player, and the one stop came from the
    // replacement.
    ASSERT_TRUE(old->start());
    stop(devices, *old);
    EXPECT_EQ(document.starts(), 2);
    EXPECT_EQ(document.stops.size(), 1U);
    run(devices, *transport.player(), 0.1);
    EXPECT_TRUE(comesTrue([&] { return transport.playerPos() > 4000; })) << "still follows the new one";
    stop(devices, *transport.player());
}

TEST(QMPlaybackController, ShowsThePositionOrWhatRemains) {
    QMPlaybackController transport;
    transport.setRate(48000);
    transport.setLastPos(96'000);
    transport.setPlayerPos(24'000);
    int changes = 0;
    QObject::connect(&transport, &QMPlaybackController::positionTextChanged, [&] { changes++; });
    const auto text = [](int64_t frames) { return QMSoundUnitManager::stringForLength(frames, 48000, 0); };
    EXPECT_EQ(transport.positionText(), text(24'000));
    transport.toggleRemainDisplay();
    // 96,000 - 24,000 = 72,000 frames remain, shown behind a true minus sign (U+2212) and not a
    // hyphen.
    EXPECT_EQ(transport.positionText(), QChar(0x2212) + text(72'000));
    transport.setPlayerPos(100'000);
    // Behind the last position the remainder is held at zero instead of turning negative.
    EXPECT_EQ(transport.positionText(), QChar(0x2212) + text(0));
    transport.toggleRemainDisplay();
    // Both toggles and the one move after connecting are counted; the setters above ran before.
    EXPECT_EQ(changes, 3);
}
