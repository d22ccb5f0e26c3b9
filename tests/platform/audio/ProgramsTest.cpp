#include "platform/audio/Devices.h"
#include "tests/support/AudioServer.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/PlayingProgram.h"

#include <cmath>
#include <gmock/gmock.h>
#include <mutex>

using namespace platform;
using namespace testing;

namespace {

/// What is recorded of programs, in its place.
class ProgramRecording {
public:
    ProgramRecording(Devices &devices, const QString &program) {
        auto stream = devices.open({.input = AudioRoute::Program + program},
                                   [this](const AudioTurn &turn) { take(turn); });
        EXPECT_TRUE(stream);
        _stream = std::move(*stream);
    }

    /// Of the last turn, when it was the same in all of it; else none.
    float level() const { return _level; }
    int64_t frames() const { return _frames; }
    void end() { _stream.reset(); }

    std::vector<float> samples;

private:
    void take(const AudioTurn &turn) {
        const float *left = turn.input.samples<float>(0), *right = turn.input.samples<float>(1);
        samples.resize(size_t(turn.position));
        samples.insert(samples.end(), left, left + turn.frames);
        const bool isSteady = std::equal(left, left + turn.frames, right) &&
                              std::count(left, left + turn.frames, *left) == turn.frames;
        _level = isSteady ? *left : NAN;
        _frames = int64_t(samples.size());
    }

    std::atomic<float> _level = 0;
    std::atomic<int64_t> _frames = 0;
    std::unique_ptr<AudioStream> _stream;
};

/// How many frames of a program are recorded in place, from its first one on.
size_t framesInPlace(const std::vector<float> &recorded, const std::vector<float> &played) {
    const auto begin = std::ranges::find_if(recorded, [](float sample) { return sample != 0; });
    const size_t length = std::min(played.size(), size_t(recorded.end() - begin));
    return size_t(std::mismatch(begin, begin + ptrdiff_t(length), played.begin()).first - begin);
}

TEST(Programs, AreRecordedFromTheirFirstSampleOn) {
    const AudioServer server;
    const auto devices = Devices::ofServer();
    std::vector<float> ramp(24000);
    for (size_t i = 0; i < ramp.size(); i++)
        ramp[i] = float(i + 1) / 32768;
    for (int attempt = 0; attempt < 10; attempt++) { // on a busy machine, frames may get lost
        ProgramRecording recording(*devices, "player");
        EXPECT_TRUE(comesTrue([&] { return recording.frames() > 10000; }));
        const PlayingProgram player("player", ramp);
        EXPECT_TRUE(comesTrue([&] { return recording.level() == ramp.back(); }));
        recording.end();
        if (framesInPlace(recording.samples, ramp) == ramp.size())
            return;
    }
    FAIL() << "frames are lost, or the machine is too busy";
}

TEST(Programs, AreRecordedEachByItself) {
    const AudioServer server;
    const auto devices = Devices::ofServer();
    const auto own = devices->open({.output = AudioRoute::Default}, [](const AudioTurn &turn) {
        for (int channel = 0; channel < turn.output.count(); channel++)
            std::fill_n(turn.output.samples<float>(channel), turn.frames, 0.5f);
    });
    ASSERT_TRUE(own);
    ProgramRecording one(*devices, "one"), all(*devices, "");
    EXPECT_TRUE(comesTrue([&] { return one.frames() > 10000; }));
    EXPECT_EQ(all.level(), 0);

    std::optional<PlayingProgram> first(std::in_place, "one", std::vector{0.25f});
    const PlayingProgram second("two", {0.125f});
    EXPECT_TRUE(comesTrue([&] { return one.level() == 0.25 && all.level() == 0.375; }));
    EXPECT_THAT(devices->programs(),
                UnorderedElementsAre(AudioProgram{"one", "The one", ""}, AudioProgram{"two", "The two", ""}));

    first.reset();
    EXPECT_TRUE(comesTrue([&] { return one.level() == 0 && all.level() == 0.125; }));
    EXPECT_EQ(devices->programs().size(), 1);
    const int64_t before = one.frames();
    EXPECT_TRUE(comesTrue([&] { return one.frames() > before + 10000; })) << "time passes in silence";
    first.emplace("one", std::vector{0.25f});
    EXPECT_TRUE(comesTrue([&] { return one.level() == 0.25 && all.level() == 0.375; }));
}

TEST(Programs, KeepTheirLevelOnManySpeakers) {
    const AudioServer server;
    const auto devices = Devices::ofServer();
    server.plugIn("surround", "FL FR FC LFE RL RR");
    EXPECT_TRUE(comesTrue([&] { return devices->list().size() == 4; }));
    const ProgramRecording stereo(*devices, "stereo"), film(*devices, "film");
    const PlayingProgram first("stereo", {0.25f}, {"--device=surround"});
    const PlayingProgram second(
        "film", {0.0625f},
        {"--device=surround", "--channels=6",
         "--channel-map=front-left,front-right,front-center,lfe,rear-left,rear-right"});
    EXPECT_TRUE(comesTrue([&] { return stereo.level() == 0.25; }));
    EXPECT_TRUE(comesTrue([&] { return film.level() == 3 * 0.0625; })) << "front, centre and back";
}

} // namespace
