#include "framework/inputs/QMLocalStreamSource.h"

#include "framework/editor/QMVelmoraController.h"
#include "framework/inputs/QMLocalStreamer.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Playing.h"
#include "tests/support/Puller.h"

namespace {

struct Streamer : QMLocalStreamer {
    Streamer() : QMLocalStreamer("Song") {}
    void stopPushing() override {
        QMLocalStreamer::stopPushing();
        hasStopped = true;
    }
    std::atomic<bool> hasStopped = false;
};

struct LocalStreams : testing::Test {
    ~LocalStreams() override {
        QMLocalStreamer::setRegistered(streamer, false);
        QMVelmoraController::sharedInstance().setCurrentStreamer(nullptr);
    }

    /// Returns the frames that have passed since the start of the test.
    double passed() const { return std::chrono::duration<double>(devices.now() - begin).count() * 48000; }
    /// Lets time pass, and waits until all of its frames have been pulled.
    void rest(const Puller &puller, double seconds) {
        devices.run(seconds);
        EXPECT_TRUE(comesTrue([&] { return double(puller.length()) > passed() - 2048; }));
    }
    void play(double seconds) {
        const auto player = playerOf({ramp(int64_t(seconds * 48000))}, {0, int64_t(seconds * 48000)});
        player->setListener(streamer);
        ASSERT_TRUE(player->start());
        run(devices, *player, seconds + 0.1);
        stop(devices, *player);
        // The listener works on a thread of its own.
        EXPECT_TRUE(comesTrue([&] { return streamer->hasStopped.load(); }));
    }

    FakeDevices devices;
    const std::shared_ptr<Streamer> streamer = std::make_shared<Streamer>();
    const platform::AudioTime begin = devices.now();
};

} // namespace

TEST_F(LocalStreams, GiveWhatIsPlayedAndSilenceBetween) {
    QMLocalStreamer::setRegistered(streamer, true);
    const QMDeviceDescription device = QMLocalStreamer::allStreamerDevices().at(0);
    streamer->setName("Renamed");
    const auto source = device.factory->sourceForDescription(device);
    source->setInterRate(48000);
    Puller puller(source);
    rest(puller, 1);
    play(0.5);
    rest(puller, 1);
    puller.finish();

    const std::vector<float> &heard = puller.channels[0];
    EXPECT_NEAR(double(heard.size()), passed(), 2048);
    const auto begin = std::ranges::find_if(heard, [](float sample) { return sample != 0; });
    EXPECT_GE(begin - heard.begin(), 46000);
    const auto end = std::ranges::max_element(heard);
    EXPECT_NEAR(double(end - begin), 24000, 600);
    EXPECT_TRUE(std::is_sorted(begin + 600, end)) << "there is a hole";
    EXPECT_EQ(heard.back(), 0);
    EXPECT_EQ(puller.channels[1], heard);
}

TEST_F(LocalStreams, TheCurrentOneIsOfWhicheverDocumentPlays) {
    const QMDeviceDescription device = QMCurrentStreamSource::currentDocument();
    const auto source = device.factory->sourceForDescription(device);
    source->setInterRate(48000);
    source->setConfiguration(QMRecorderSource::Mono);
    Puller puller(source);
    rest(puller, 0.5); // no document has played yet
    QMVelmoraController::sharedInstance().setCurrentStreamer(streamer);
    play(0.5);
    rest(puller, 0.5);
    puller.finish();
    EXPECT_GT(*std::ranges::max_element(puller.channels[0]), 0.9F);
}
