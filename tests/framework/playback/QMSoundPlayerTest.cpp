/*
 * Plays lists of samples through QMSoundPlayer on fake devices and checks position, pausing,
 * notices, restarting and lifetime. The tests move the devices on themselves with run, and use
 * runWhile for steps that need them running meanwhile, such as stopping.
 */
#include "framework/playback/QMSoundPlayer.h"

#include "tests/framework/sources/ListSource.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Playing.h"

#include <gtest/gtest.h>

namespace {

class Listener : public QObject {
public:
    explicit Listener(const std::shared_ptr<QMOutputPlayer> &player) {
        for (const char *notice : {QMPlayer::Started, QMOutputPlayer::PauseChanged, QMPlayer::Stopped})
            platform::Notifications::observe(this, notice, player, &Listener::hear);
    }
    // Names of the notices in the order they came, so a test can compare the whole sequence.
    QStringList heard;

private:
    void hear(const platform::Notice &notice) { heard << notice.name; }
};

} // namespace

TEST(QMSoundPlayer, PlaysASourceToItsEndAndTellsHowFarItIs) {
    FakeDevices devices;
    // 4410 samples at 44,100 Hz last 0.1 seconds, so after 0.05 seconds as much is left as was
    // played.
    const auto player = std::make_shared<QMSoundPlayer>(
        std::make_shared<ListSource>(std::vector<float>(4410, 0.5F), 1, 44100));
    const Listener listener(player);
    ASSERT_TRUE(player->start());
    run(devices, *player, 0.05);
    EXPECT_NEAR(player->timePlayed(), 0.05, 0.011);
    EXPECT_NEAR(player->timeLeft(), 0.05, 0.011);

    player->setPause(true);
    // The position is read only after the pause has had a moment to take hold. The full second
    // that follows is ten times the length of the sound and must not move it.
    devices.run(0.02);
    const double paused = player->timePlayed();
    devices.run(1);
    EXPECT_EQ(player->timePlayed(), paused);
    player->setPause(false);
    run(devices, *player, 0.2);
    devices.runWhile([&] { EXPECT_TRUE(comesTrue([&] { return !player->isPlaying(); })); });
    EXPECT_NEAR(player->timePlayed(), 0.1, 0.001);
    EXPECT_EQ(listener.heard, QStringList({QMPlayer::Started, QMOutputPlayer::PauseChanged,
                                           QMOutputPlayer::PauseChanged, QMPlayer::Stopped}));
    const std::vector<float> &played = devices.played("speaker", 0);
    // The 0.1 seconds arrive at the speaker as about 4800 samples at 48,000 Hz. The threshold
    // leaves out the silence around them.
    EXPECT_NEAR(double(std::ranges::count_if(played, [](float sample) { return sample > 0.01; })), 4800, 100);
}

TEST(QMSoundPlayer, PlaysAgainAndGoesWhenItIsStopped) {
    FakeDevices devices;
    const auto source = std::make_shared<ListSource>(std::vector<float>(480'000, 0.5F), 1, 48000);
    auto player = std::make_shared<QMSoundPlayer>(source);
    for (int time = 0; time < 3; time++) {
        ASSERT_TRUE(player->start());
        // The first round stops straight after the start, before the devices have run.
        if (time > 0)
            run(devices, *player, 0.1);
        devices.runWhile([&] { player->stop(); });
    }
    ASSERT_TRUE(player->start());
    const std::weak_ptr<QMSoundPlayer> alive = player;
    // Drops the test's own reference, so from here on only playing keeps the player alive. Once
    // stopped, it has to go and leave its source stopped too.
    player.reset();
    EXPECT_FALSE(alive.expired()) << "it plays";
    devices.runWhile([&] { alive.lock()->stop(); });
    EXPECT_TRUE(comesTrue([&] { return alive.expired() && source->started == 0; }));
}

TEST(QMSoundPlayer, WithoutADeviceItDoesNotStart) {
    FakeDevices devices;
    devices.unplug("speaker");
    const auto player = std::make_shared<QMSoundPlayer>(std::make_shared<ListSource>(std::vector<float>(10)));
    EXPECT_FALSE(player->start());
    EXPECT_FALSE(player->isPlaying());
}
