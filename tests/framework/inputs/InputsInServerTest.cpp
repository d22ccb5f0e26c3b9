#include "framework/inputs/QMSoundRecorderSource.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "tests/framework/inputs/Noise.h"
#include "tests/support/AudioServer.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Puller.h"

#include <gmock/gmock.h>
#include <signal.h>

using namespace platform;
using namespace testing;
using namespace std::chrono_literals;

namespace {

/// Runs a private sound server in real time, whose microphone hears noise.
class InputsInServer : public Test {
protected:
    InputsInServer() : _usual(Devices::replaceShared(_devices.get())) {
        auto voice = _devices->open(
            {.output = "velmora.microphone"}, [next = int64_t(0)](const AudioTurn &turn) mutable {
                for (int channel = 0; channel < turn.output.count(); channel++)
                    for (int64_t i = 0; i < turn.frames; i++)
                        turn.output.samples<float>(channel)[i] = noise(channel, next + i);
                next += turn.frames;
            });
        EXPECT_TRUE(voice);
        _voice = std::move(*voice);
    }
    ~InputsInServer() override {
        _voice.reset();
        Devices::replaceShared(_usual);
    }

    static std::shared_ptr<QMRecorderSource> defaultInput() {
        const auto device = QMDeviceDescription::systemDefault(QMChannelMap::Input);
        const auto source = device.factory->sourceForDescription(device);
        source->setInterRate(48000);
        return source;
    }
    static void waitForFrames(const Puller &puller, int64_t frames) {
        const int64_t end = puller.length() + frames;
        EXPECT_TRUE(comesTrue([&] { return puller.length() >= end; }));
    }

    const AudioServer server;

private:
    const std::unique_ptr<Devices> _devices = Devices::ofServer();
    Devices *const _usual;
    std::unique_ptr<AudioStream> _voice;
};

TEST(InputsWithoutServer, TellWhatIsMissing) {
    const auto device = QMDeviceDescription::systemDefault(QMChannelMap::Input);
    const auto source = device.factory->sourceForDescription(device);
    EXPECT_FALSE(source->startStreaming());
    EXPECT_THAT(source->problem()->text.toStdString(), HasSubstr("PipeWire"));
}

TEST_F(InputsInServer, RecordEverySampleWhileTheMainThreadIsBusy) {
    for (int attempt = 0; attempt < 20; attempt++) {
        const auto source = defaultInput();
        Puller puller(source);
        waitForFrames(puller, 4800);
        const int64_t begun = puller.length();
        for (int i = 0; i < 1000 && puller.length() < begun + 24000; i++)
            // The main thread handles no events.
            std::this_thread::sleep_for(10ms);
        puller.finish();
        ASSERT_GE(puller.length(), begun + 24000);
        const auto begin = beginOfNoise(puller.channels[0], 0);
        // The machine was too busy to record or play the noise.
        if (source->lostFrames() > 0 || begin < 0)
            continue;
        EXPECT_NE(puller.channels[0].back(), 0);
        // A busy server connects one channel after the other.
        const auto silence = [&](size_t channel) {
            return std::ranges::find_if(puller.channels[channel], [](float sample) { return sample != 0; }) -
                   puller.channels[channel].begin();
        };
        EXPECT_EQ(begin - silence(0), beginOfNoise(puller.channels[1], 1) - silence(1));
        return;
    }
    FAIL() << "frames are lost, or the machine is too busy";
}

TEST_F(InputsInServer, OutliveTheServerAndKeepTheTime) {
    const auto source = defaultInput();
    Puller puller(source);
    waitForFrames(puller, 24000);
    const AudioTime before = Devices::shared().now();
    const int64_t frameBefore = source->frameAt(before).value_or(0);
    server.signal("pipewire", SIGKILL);
    // The server may be back before this thread looks.
    EXPECT_TRUE(comesTrue([&] { return source->problem().has_value() || source->lostFrames() > 0; }));
    EXPECT_TRUE(comesTrue([&] { return !source->problem(); }));
    // All silence of the gap arrives at once. Only frames after this moment show that the input is back.
    const int64_t back = source->frameAt(Devices::shared().now()).value_or(0);
    EXPECT_TRUE(comesTrue([&] { return puller.length() >= back + 24000; }));
    EXPECT_TRUE(comesTrue([&] { return source->level(0) > 0; }));

    const AudioTime after = Devices::shared().now();
    EXPECT_NEAR(double(source->frameAt(after).value_or(0) - frameBefore) / 48000,
                std::chrono::duration<double>(after - before).count(), 0.3);
    // A busy machine delivers late but catches up, whereas frames left out in the gap would stay missing.
    EXPECT_TRUE(comesTrue([&] {
        return std::abs(source->frameAt(Devices::shared().now()).value_or(0) - puller.length()) < 14400;
    }));
    puller.finish();
    EXPECT_GT(source->lostFrames(), 0);
    EXPECT_NE(puller.channels[0].back(), 0);
}

} // namespace
