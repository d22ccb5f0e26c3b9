#include "tests/support/FakeDevices.h"
#include "tests/support/DeviceThread.h"

#include <gmock/gmock.h>
#include <thread>

using namespace platform;
using namespace testing;

TEST(FakeDevices, PassTimeAtTheSpeedOfEach) {
    FakeDevices devices;
    devices.setSpeed("microphone", 1.01);
    devices.setSound("microphone", [](int channel, int64_t frame) { return float(channel + frame % 2); });
    int64_t recorded = 0, wrong = 0;
    const auto recorder = Devices::shared().open({.input = AudioRoute::Default}, [&](const AudioTurn &turn) {
        wrong += turn.position != recorded || turn.input.samples<float>(1)[1] != 2;
        recorded += turn.frames;
    });
    const auto player = Devices::shared().open({.output = "speaker"}, [](const AudioTurn &turn) {
        std::fill_n(turn.output.samples<float>(0), turn.frames, 0.5f);
    });
    ASSERT_TRUE(recorder && player);
    const AudioTime begin = devices.now();
    devices.run(10);
    EXPECT_EQ(devices.now() - begin, std::chrono::seconds(10));
    EXPECT_NEAR(double(devices.played("speaker", 0).size()), 480'000, 512);
    EXPECT_NEAR(double(recorded), 484'800, 512);
    EXPECT_EQ(wrong, 0);
    EXPECT_THAT(devices.played("speaker", 0), Each(0.5f));
}

TEST(FakeDevices, ComeAndGo) {
    FakeDevices devices;
    int changes = 0;
    QObject::connect(&devices, &Devices::changed, [&] { changes++; });
    devices.plugIn({.id = "headset", .outputs = {"MONO"}, .rate = 44100});
    double rate = 0;
    const auto stream = devices.open({.output = "headset"}, [&](const AudioTurn &turn) { rate = turn.rate; });
    devices.run(0.1);
    EXPECT_EQ(rate, 44100);
    devices.unplug("headset");
    devices.run(0.1);
    EXPECT_EQ(rate, 48000);
    EXPECT_EQ((*stream)->current().output, "speaker");
    devices.setRate("speaker", 96000);
    devices.runWhile([&] {
        while (devices.now() < AudioTime(std::chrono::hours(1)) + std::chrono::seconds(1))
            std::this_thread::yield();
    });
    EXPECT_EQ(rate, 96000);
    EXPECT_EQ(changes, 3);
}

TEST(DeviceThread, MayNotAllocateNorLock) {
    if (!DeviceThread::IsWatched)
        GTEST_SKIP() << "only the asan build watches";
    std::vector<int> numbers;
    std::mutex mutex;
    const auto allocate = [&] {
        const DeviceThread watched;
        numbers.push_back(1);
    };
    const auto lock = [&] {
        const DeviceThread watched;
        mutex.lock();
    };
    EXPECT_DEATH(allocate(), "allocates");
    EXPECT_DEATH(lock(), "locks");
}
