#include "platform/audio/Devices.h"
#include "tests/support/AudioServer.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/PlayingProgram.h"

#include <cmath>
#include <gmock/gmock.h>
#include <pipewire/filter.h>
#include <pipewire/pipewire.h>

using namespace platform;
using namespace testing;

namespace {

/// Records a program, with each frame in its place.
class ProgramRecording {
public:
    ProgramRecording(Devices &devices, const QString &program) {
        auto stream = devices.open({.input = AudioRoute::Program + program},
                                   [this](const AudioTurn &turn) { take(turn); });
        EXPECT_TRUE(stream);
        _stream = std::move(*stream);
    }

    /// Returns the sample of the last turn if all of its samples were equal, or else NaN.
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

/// Returns how many frames of a program were recorded in order, from its first one on.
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

/// A program as in studios, whose outputs are connected by itself or by the user, not by the server.
class StudioProgram {
public:
    StudioProgram() : _loop(pw_thread_loop_new("studio", nullptr)) {
        static constexpr pw_filter_events Events = {.version = PW_VERSION_FILTER_EVENTS, .process = process};
        auto *properties =
            pw_properties_new(PW_KEY_NODE_NAME, "studio", PW_KEY_MEDIA_TYPE, "Audio", PW_KEY_MEDIA_CATEGORY,
                              "Duplex", PW_KEY_MEDIA_ROLE, "DSP", nullptr);
        _filter = pw_filter_new_simple(pw_thread_loop_get_loop(_loop), "studio", properties, &Events, this);
        _port = pw_filter_add_port(
            _filter, PW_DIRECTION_OUTPUT, PW_FILTER_PORT_FLAG_MAP_BUFFERS, 0,
            pw_properties_new(PW_KEY_FORMAT_DSP, "32 bit float mono audio", PW_KEY_PORT_NAME, "bus", nullptr),
            nullptr, 0);
        pw_filter_connect(_filter, PW_FILTER_FLAG_RT_PROCESS, nullptr, 0);
        pw_thread_loop_start(_loop);
    }
    ~StudioProgram() {
        pw_thread_loop_stop(_loop);
        pw_filter_destroy(_filter);
        pw_thread_loop_destroy(_loop);
    }

private:
    static void process(void *self, spa_io_position *position) {
        const auto frames = uint32_t(position->clock.duration);
        if (void *samples = pw_filter_get_dsp_buffer(static_cast<StudioProgram *>(self)->_port, frames))
            std::fill_n(static_cast<float *>(samples), frames, 0.25f);
    }

    pw_thread_loop *const _loop;
    pw_filter *_filter;
    void *_port;
};

TEST(Programs, OfStudiosAreRecordedAsDevicesPlayThem) {
    const AudioServer server;
    const auto devices = Devices::ofServer();
    const StudioProgram studio;
    const ProgramRecording all(*devices, "");
    EXPECT_TRUE(comesTrue([&] { return server.run("pw-link -o").contains("studio:bus"); }));
    EXPECT_THAT(devices->programs(), IsEmpty()) << "nobody hears it yet";
    server.run("pw-link studio:bus velmora.first:playback_FL");
    server.run("pw-link studio:bus velmora.first:playback_FR");
    EXPECT_TRUE(comesTrue([&] { return all.level() == 0.25; }));
    EXPECT_EQ(devices->programs().size(), 1);
    server.run("pw-link -d studio:bus velmora.first:playback_FL");
    server.run("pw-link -d studio:bus velmora.first:playback_FR");
    EXPECT_TRUE(comesTrue([&] { return all.level() == 0; }));
}

} // namespace
