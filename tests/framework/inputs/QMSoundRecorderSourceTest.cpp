#include "framework/inputs/QMSoundRecorderSource.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/playback/QMDeviceWish.h"
#include "framework/playback/QMOutputDevice.h"
#include "platform/system/UserDefaults.h"
#include "tests/framework/inputs/Noise.h"
#include "tests/support/Desktop.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Puller.h"

#include <cmath>
#include <gmock/gmock.h>
#include <numbers>

using namespace platform;
using namespace testing;

namespace {

auto tone(double frequency, double level, double rate = 48000) {
    return [=](int, int64_t frame) {
        return float(level * std::sin(2 * std::numbers::pi * frequency * double(frame) / rate));
    };
}

/// Returns the level of a tone in a sound; 0: the sound doesn't contain it.
double levelOfTone(const std::vector<float> &samples, double frequency, double rate) {
    double sine = 0, cosine = 0;
    for (size_t i = 0; i < samples.size(); i++) {
        const double angle = 2 * std::numbers::pi * frequency * double(i) / rate;
        sine += samples[i] * std::sin(angle);
        cosine += samples[i] * std::cos(angle);
    }
    return 2 * std::hypot(sine, cosine) / double(samples.size());
}

class RecorderSource : public Test {
protected:
    std::shared_ptr<QMRecorderSource> sourceFor(const QString &id, double rate = 48000,
                                                int configuration = QMRecorderSource::Stereo) {
        const auto list = deviceList(QMChannelMap::Input);
        const auto *device = deviceMatching(id, list);
        EXPECT_TRUE(device);
        const auto source = device->factory->sourceForDescription(*device);
        source->setInterRate(rate);
        source->setConfiguration(configuration);
        return source;
    }
    void plugIn(const QString &id, const QStringList &channels, double rate = 48000) {
        devices.plugIn({.id = id, .name = id, .inputs = channels, .rate = rate, .rates = {rate}});
    }

    FakeDevices devices;
};

TEST_F(RecorderSource, RecordsEverySampleAsItCame) {
    devices.setSound("microphone", noise);
    Puller puller(sourceFor("microphone"));
    puller.run(devices, 60);
    puller.finish();
    EXPECT_GE(puller.length(), 60 * 48000 - 512);
    EXPECT_EQ(beginOfNoise(puller.channels[0], 0), beginOfNoise(puller.channels[1], 1));
    EXPECT_GE(beginOfNoise(puller.channels[0], 0), 0);
}

TEST_F(RecorderSource, GivesFramesAtTheRateThatWasAskedFor) {
    for (const auto &[from, to] : {std::pair{44100.0, 48000.0}, {96000.0, 44100.0}}) {
        plugIn("line", {"FL", "FR"}, from);
        devices.setSound("line", tone(1000, 0.5, from));
        Puller puller(sourceFor("line", to));
        puller.run(devices, 20);
        puller.finish();
        EXPECT_NEAR(double(puller.length()), 20 * to, 1024);
        std::vector<float> &left = puller.channels[0];
        left.erase(left.begin(), left.begin() + int64_t(to));
        left.resize(size_t(18 * to));
        const double level = levelOfTone(left, 1000, to);
        EXPECT_NEAR(level, 0.5, 1e-4);
        double power = 0;
        for (const float sample : left)
            power += double(sample) * sample;
        EXPECT_NEAR(power / double(left.size()), level * level / 2, 1e-7) << "there is more than the tone";
    }
}

TEST_F(RecorderSource, MakesTheTracksOfItsConfiguration) {
    plugIn("surround", {"FL", "FR", "FC", "LFE", "RL", "RR"});
    devices.setSound("surround", [](int channel, int64_t) { return float(channel + 1) / 100; });
    const float fl = 0.01F, fr = 0.02F, c = 0.03F, lfr = 0.04F, bl = 0.05F, br = 0.06F;
    const std::vector<std::vector<float>> expected = {{fl + fr},
                                                      {bl + br},
                                                      {c},
                                                      {fl, fr},
                                                      {bl, br},
                                                      {fl, fr, c},
                                                      {fl, fr, bl, br},
                                                      {fl, fr, bl, br, c},
                                                      {fl, fr, bl, br, c, lfr}};
    for (int configuration = 0; configuration <= 8; configuration++) {
        Puller puller(sourceFor("surround", 48000, configuration));
        puller.run(devices, 0.5);
        puller.finish();
        std::vector<float> heard;
        for (const std::vector<float> &channel : puller.channels)
            heard.push_back(channel.back());
        EXPECT_THAT(heard, Pointwise(FloatEq(), expected[size_t(configuration)])) << configuration;
    }
    using Track = QMRecorderSource::Track;
    EXPECT_THAT(QMRecorderSource::tracksOf(8),
                ElementsAre(Track{0, 2}, Track{1, 2}, Track{6, 1}, Track{7, 1}));
}

TEST_F(RecorderSource, ShowsHowLoudItIs) {
    devices.setSound("microphone", tone(997, 0.1));
    const auto source = sourceFor("microphone");
    EXPECT_TRUE(source->setRunningState(true));
    devices.run(0.5);
    EXPECT_NEAR(source->level(0), 25 * std::sqrt(0.1), 0.01);
    EXPECT_FALSE(source->isClipped(1));

    devices.setSound("microphone", [](int channel, int64_t) { return channel == 1 ? -1.0F : 0.0F; });
    devices.run(0.1);
    devices.setSound("microphone", [](int, int64_t) { return 0.0F; });
    devices.run(0.5);
    EXPECT_EQ(source->level(1), 0);
    EXPECT_FALSE(source->isClipped(0));
    EXPECT_TRUE(source->isClipped(1));
    source->resetClipped(1);
    EXPECT_FALSE(source->isClipped(1));
}

TEST_F(RecorderSource, KeepsTheTimeOfWhatADeviceLost) {
    devices.setSound("microphone", noise);
    const auto source = sourceFor("microphone");
    Puller puller(source);
    puller.run(devices, 1);
    devices.stall(2);
    puller.run(devices, 1);

    devices.unplug("microphone");
    EXPECT_TRUE(source->problem());
    EXPECT_EQ(source->device().text("source"), "Microphone");
    devices.run(3);
    devices.plugIn({.id = "microphone", .name = "Microphone", .inputs = {"FL", "FR"}, .rate = 48000});
    EXPECT_FALSE(source->problem());
    devices.setSound("microphone", [](int, int64_t) { return 0.5F; });
    puller.run(devices, 1);
    puller.finish();
    EXPECT_NEAR(double(puller.length()), 8 * 48000, 2 * 512);
    EXPECT_NEAR(double(source->lostFrames()), 5 * 48000, 2 * 512);
    const std::vector<float> &left = puller.channels[0];
    EXPECT_EQ(left[size_t(3.5 * 48000)],
              noise(0, int64_t(3.5 * 48000) + beginOfNoise({left.begin(), left.begin() + 40000}, 0)));
    EXPECT_EQ(left[size_t(5.5 * 48000)], 0);
    EXPECT_EQ(left.back(), 0.5F);
}

TEST_F(RecorderSource, SharesADeviceAndFollowsTheDefaultOne) {
    plugIn("headset", {"MONO"});
    devices.setSound("headset", [](int, int64_t) { return 0.25F; });
    const auto first = sourceFor("microphone"), second = sourceFor("defaultInput"),
               late = sourceFor("headset");
    Puller a(first), b(second);
    EXPECT_EQ(devices.users("microphone"), 1);
    b.run(devices, 1);
    devices.makeDefault("headset");
    EXPECT_TRUE(late->setRunningState(true));
    EXPECT_EQ(devices.users("microphone"), 1);
    EXPECT_EQ(devices.users("headset"), 1);
    b.run(devices, 1);
    b.finish();
    EXPECT_NEAR(double(b.length()), 2 * 48000, 1024);
    EXPECT_EQ(b.channels[1].back(), 0.25F);
    a.finish();
    EXPECT_EQ(devices.users("microphone"), 0);
}

TEST_F(RecorderSource, GivesThePlaceOfAMissingDeviceToTheDefaultOne) {
    devices.setSound("microphone", [](int, int64_t) { return 0.5F; });
    QMDeviceDescription missing = deviceList(QMChannelMap::Input).back();
    missing.values["id"] = "gone";
    const auto source = missing.factory->sourceForDescription(missing);
    EXPECT_EQ(source->device().summary(), "defaultInput");
    EXPECT_TRUE(source->setRunningState(true));
    devices.run(0.1);
    EXPECT_NEAR(source->level(0), 25 * std::sqrt(0.5), 0.01);

    EXPECT_TRUE(source->setRunningState(false));
    devices.unplug("microphone");
    EXPECT_FALSE(source->setRunningState(true));
    EXPECT_TRUE(source->problem());
    plugIn("microphone", {"FL", "FR"}); // the source has gone on trying to open it
    EXPECT_FALSE(source->problem());
}

TEST_F(RecorderSource, TellsWhichFrameSoundsWhen) {
    const auto source = sourceFor("microphone", 44100);
    const AudioTime begin = devices.now();
    Puller puller(source);
    EXPECT_FALSE(source->frameAt(begin));
    puller.run(devices, 10);
    devices.stall(1);
    puller.run(devices, 1);
    const auto first = source->frameAt(begin);
    ASSERT_TRUE(first);
    EXPECT_NEAR(double(*first), 0, 2);
    EXPECT_NEAR(double(*source->frameAt(begin + std::chrono::seconds(11))), 11 * 44100, 4);
    devices.setRate("microphone", 96000);
    puller.run(devices, 10);
    EXPECT_NEAR(double(*source->frameAt(begin + std::chrono::seconds(22))), 22 * 44100, 8);
    puller.finish();
    EXPECT_NEAR(double(puller.length()), 22 * 44100, 1024);
}

TEST_F(RecorderSource, TellsOfAnotherRateByATitle) {
    struct Listener : QObject {
        void hear(const Notice &notice) {
            const auto title = notice.details.value<QMRecorderSource::Title>();
            EXPECT_TRUE(title.isEvent);
            titles += title.text;
        }
        QStringList titles;
    } listener;
    const auto source = sourceFor("defaultInput");
    Notifications::observe(&listener, QMRecorderSource::TitleChanged, source, &Listener::hear);
    EXPECT_TRUE(source->setRunningState(true));
    devices.setRate("microphone", 48000);
    devices.setRate("microphone", 44100);
    EXPECT_EQ(listener.titles, QStringList("Sample rate changed to 44.1 kHz"));
    EXPECT_EQ(source->hardwareQuality(), "44.1 kHz");
}

TEST_F(RecorderSource, BeginsAnewInAnotherFormat) {
    const auto source = sourceFor("microphone");
    Puller puller(source);
    puller.run(devices, 1);
    source->setConfiguration(QMRecorderSource::Mono);
    puller.waitForEnd();
    devices.run(1);
    source->start();
    const AudioBlock block(source->format(), 1000);
    int64_t frames = 1000;
    EXPECT_EQ(block.buffers().count(), 1);
    EXPECT_TRUE(source->retrieveData(block.buffers(), frames));
    EXPECT_EQ(frames, 1000);
}

/// Returns the largest step between two samples after the first second.
float steepest(const std::vector<float> &samples) {
    float steepest = 0;
    for (size_t i = 48000; i + 1 < samples.size(); i++)
        steepest = std::max(steepest, std::abs(samples[i + 1] - samples[i]));
    return steepest;
}

TEST_F(RecorderSource, IsHeardWithoutAGapThoughClocksDiffer) {
    for (const double speed : {1.002, 0.998}) {
        devices.setSpeed("microphone", speed);
        devices.setSound("microphone", tone(440, 0.5));
        devices.played("speaker", 0).clear();
        const auto source = sourceFor("microphone");
        EXPECT_TRUE(source->setPlayThrough(true));
        EXPECT_EQ(devices.users("speaker"), 0);
        Puller puller(source);
        puller.run(devices, 20);
        puller.finish();
        EXPECT_NEAR(double(puller.length()), 20 * 48000 * speed, 1024);
        const std::vector<float> &heard = devices.played("speaker", 0);
        const double steepestOfTone = 0.5 * 2 * std::numbers::pi * 440 / 48000;
        EXPECT_LT(steepest(puller.channels[0]), steepestOfTone * 1.001);
        EXPECT_LT(steepest(heard), steepestOfTone * 1.01);
        EXPECT_EQ(devices.users("speaker"), 0);
        EXPECT_NEAR(*std::max_element(heard.end() - 480, heard.end()), 0.5, 0.001);
    }
}

TEST_F(RecorderSource, MayBeChangedWhileTheDeviceRuns) {
    devices.setSound("microphone", noise);
    plugIn("headset", {"MONO"});
    const auto steady = sourceFor("microphone"), changed = sourceFor("defaultInput");
    Puller puller(steady);
    std::jthread time([&](const std::stop_token &stop) {
        for (double passed = 0; !stop.stop_requested();) {
            // Sound that nobody pulls would be lost after 20 seconds.
            if (passed - double(puller.length()) / steady->interRate() < 10) {
                devices.run(0.01);
                passed += 0.01;
            }
            // Gives other threads a chance to lock.
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
    });
    for (int i = 0; i < 30; i++) {
        const Puller other(changed);
        EXPECT_TRUE(changed->setPlayThrough(i % 2 == 0));
        changed->setConfiguration(i % 9);
        devices.makeDefault(i % 3 == 0 ? "headset" : "microphone");
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    time.request_stop();
    time.join();
    puller.finish();
    EXPECT_EQ(steady->lostFrames(), 0);
    EXPECT_GE(beginOfNoise(puller.channels[0], 0), 0);
}

TEST_F(RecorderSource, WaitsForWhoPullsLate) {
    devices.setSound("microphone", [](int, int64_t) { return 0.5F; });
    const auto source = sourceFor("microphone");
    EXPECT_TRUE(source->startStreaming());
    devices.run(30);
    EXPECT_EQ(source->lostFrames(), 0) << "nobody knows yet";
    Puller puller(source);
    EXPECT_TRUE(comesTrue([&] { return puller.length() >= LiveSound::Room - 1024; }));
    puller.run(devices, 1);
    puller.finish();
    EXPECT_NEAR(double(puller.length()), 31 * 48000, 1024);
    EXPECT_NEAR(double(source->lostFrames()), 30 * 48000 - LiveSound::Room, 1024);
    EXPECT_EQ(puller.channels[0][LiveSound::Room - 1024], 0.5F);
}

TEST_F(RecorderSource, KeepsTheMachineAwakeWhileItListens) {
    const Desktop desktop;
    const auto source = sourceFor("microphone");
    EXPECT_TRUE(source->setRunningState(true));
    EXPECT_TRUE(source->startStreaming());
    EXPECT_TRUE(desktop.heard(1));
    source->stopStreaming();
    EXPECT_TRUE(desktop.heard(2));
    EXPECT_EQ(desktop.calls, QStringList({"Inhibit", "Uninhibit"}));
}

TEST_F(RecorderSource, FollowsTheChannelMapAtOnce) {
    devices.setSound("microphone", [](int channel, int64_t) { return channel == 0 ? 0.25F : 0.5F; });
    Puller puller(sourceFor("microphone"));
    puller.run(devices, 0.5);
    const auto device = *deviceWithId("microphone");
    QMChannelMap map = QMChannelMap::forDevice(device, QMChannelMap::Input);
    std::swap(map.channels[0], map.channels[1]);
    map.store(device, QMChannelMap::Input);
    puller.run(devices, 0.5);
    puller.finish();
    EXPECT_EQ(puller.channels[0].front(), 0.25F);
    EXPECT_EQ(puller.channels[0].back(), 0.5F);
    UserDefaults::standard().setValue("QMInputMapmicrophone", {});
}

TEST_F(RecorderSource, HasTheVolumesOfItsDevice) {
    const auto source = sourceFor("microphone");
    EXPECT_FALSE(source->canSetVolume(0));
    EXPECT_FALSE(source->setVolume(0, 1));

    EXPECT_TRUE(devices.setVolumes("microphone", {1, 0.125}));
    source->setDevice(source->device());
    EXPECT_FALSE(source->volumesLocked());
    EXPECT_FLOAT_EQ(source->volume(1), 0.5);
    EXPECT_TRUE(source->setVolume(0, 0.5));
    EXPECT_THAT(deviceWithId("microphone")->volumes, ElementsAre(FloatEq(0.125), FloatEq(0.125)));
    source->setVolumesLocked(true);
    EXPECT_TRUE(source->setVolume(1, 1));
    EXPECT_THAT(deviceWithId("microphone")->volumes, ElementsAre(1, 1));
}

} // namespace
