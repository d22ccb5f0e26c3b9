#include "platform/audio/Devices.h"
#include "platform/events/Threads.h"
#include "tests/platform/audio/SlowOutput.h"
#include "tests/platform/audio/SoundCard.h"
#include "tests/support/AudioServer.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/DeviceThread.h"
#include "tests/support/Recording.h"

#include <cmath>
#include <gmock/gmock.h>
#include <signal.h>

using namespace platform;
using namespace testing;
using namespace std::chrono_literals;

namespace {

/// Plays samples that tell their frame. The first channel counts up, and the second one has the same samples
/// with the other sign.
class Counting {
public:
    AudioStream::Turn turn() {
        return [this](const AudioTurn &turn) {
            if (_played == 0)
                _begin = turn.heard;
            for (int channel = 0; channel < turn.output.count(); channel++)
                for (int64_t i = 0; i < turn.frames; i++)
                    turn.output.samples<float>(channel)[i] = sample(channel, _played + i);
            _channels = turn.output.count();
            _rate = turn.rate;
            _played += turn.frames;
        };
    }
    static float sample(int channel, int64_t frame) {
        const float value = float(frame + 1) / Most;
        return channel % 2 == 0 ? value : -value;
    }
    static int64_t frameOf(float sample) { return std::llround(double(sample) * Most) - 1; }

    int64_t played() const { return _played; }
    int channels() const { return _channels; }
    double rate() const { return _rate; }
    AudioTime begin() const { return _begin; }

private:
    static constexpr int64_t Most = 1 << 23; ///< the largest number up to which floats can count

    std::atomic<int64_t> _played = 0;
    std::atomic<int> _channels = 0;
    std::atomic<double> _rate = 0;
    std::atomic<AudioTime> _begin;
};

/// Returns how many frames of a recording are in order, counted from the first sound.
int64_t framesInPlace(const Recording &recording) {
    const int64_t first = recording.firstSound();
    int64_t frame = first;
    while (frame < recording.length() && recording.sample(0, frame) == Counting::sample(0, frame - first) &&
           recording.sample(1, frame) == Counting::sample(1, frame - first))
        frame++;
    return frame - first;
}

/// Repeats an experiment until it returns true, which means that it was undisturbed. Frames may get lost on a
/// busy machine.
template <class Experiment> void repeat(const Experiment &experiment) {
    for (int attempt = 0; attempt < 20; attempt++)
        if (experiment() || Test::HasFatalFailure())
            return;
    FAIL() << "frames are lost, or the machine is too busy";
}

TEST(Devices, PlayEveryFrameInPlace) {
    constexpr int64_t Length = 3'000'000;
    const AudioServer server(AudioServer::Fast);
    const std::unique_ptr<Devices> devices = Devices::ofServer();
    repeat([&] {
        Counting source;
        const Recording recording(*devices, "velmora.second", Length, source.turn());
        EXPECT_TRUE(comesTrue([&] { return recording.length() == Length; }));
        if (recording.isDisturbed())
            return false;
        EXPECT_EQ(framesInPlace(recording), Length - recording.firstSound());
        return true;
    });
}

TEST(Devices, DoWithoutAServer) {
    const std::unique_ptr<Devices> devices = Devices::ofServer();
    const auto begin = devices->now();
    EXPECT_THAT(devices->list(), IsEmpty());
    EXPECT_EQ(devices->defaultOutput(), "");
    EXPECT_FALSE(devices->open({.output = AudioRoute::Default}, [](const AudioTurn &) {}));
    EXPECT_LT(devices->now() - begin, 3s);
}

constexpr int64_t FadeLength = 480;

/// A stretch of sound in a recording, without the silence around it and the fades.
struct Stretch {
    int64_t begin, length;
    int64_t source; ///< the played frame with which the stretch begins
};

Stretch findStretch(const Recording &recording) {
    int64_t end = recording.length();
    while (end > 0 && recording.sample(0, end - 1) == 0)
        end--;
    const int64_t begin = recording.firstSound() + FadeLength;
    return {begin, end - FadeLength - begin, Counting::frameOf(recording.sample(0, begin))};
}

bool isInPlace(const Recording &recording, const Stretch &stretch) {
    for (int64_t i = 0; i < stretch.length; i++)
        for (int channel = 0; channel < 2; channel++)
            if (recording.sample(channel, stretch.begin + i) != Counting::sample(channel, stretch.source + i))
                return false;
    return true;
}

double steepestStep(const Recording &recording, int64_t from) {
    double steepest = 0;
    for (int64_t i = from + 1; i < recording.length(); i++)
        steepest = std::max<double>(steepest, std::abs(recording.sample(0, i) - recording.sample(0, i - 1)));
    return steepest;
}

/// Runs a private sound server in real time.
class DevicesInServer : public Test {
protected:
    std::unique_ptr<AudioStream> open(const AudioRoute &route, AudioStream::Turn turn) {
        auto stream = devices->open(route, std::move(turn));
        EXPECT_TRUE(stream) << stream.error().text.toStdString();
        return stream ? std::move(*stream) : nullptr;
    }

    template <class Condition> void waitFor(const Condition &condition) { ASSERT_TRUE(comesTrue(condition)); }

    void waitForTurns(const Counting &source) {
        waitFor([&, before = source.played()] { return source.played() > before + 5000; });
    }

    const AudioServer server;
    const std::unique_ptr<Devices> devices = Devices::ofServer();
};

TEST_F(DevicesInServer, TellWhatThereIsAndWhatChanges) {
    EXPECT_EQ(devices->list().size(), 3);
    const AudioDevice first = devices->list().front();
    EXPECT_EQ(first.id, "velmora.first");
    EXPECT_EQ(first.name, "First Output");
    EXPECT_EQ(first.outputs, QStringList({"FL", "FR"}));
    EXPECT_EQ(first.inputs, QStringList());
    EXPECT_EQ(first.rate, 48000);
    EXPECT_THAT(first.rates, ElementsAre(44100, 48000, 96000));
    EXPECT_EQ(devices->list().back().inputs, QStringList({"FL", "FR"}));
    EXPECT_EQ(devices->defaultOutput(), "velmora.first");
    EXPECT_EQ(devices->defaultInput(), "velmora.microphone");

    QStringList ids;
    QObject::connect(devices.get(), &Devices::changed, [&] {
        EXPECT_TRUE(onMainThread());
        ids.clear();
        for (const AudioDevice &device : devices->list())
            ids.append(device.id + ' ' + device.outputs.join(' '));
        ids.append(devices->defaultOutput());
    });
    server.plugIn("headset", "MONO");
    server.makeDefault("headset");
    EXPECT_TRUE(comesTrue([&] { return ids.contains("headset MONO") && ids.back() == "headset"; }));
    server.unplug("headset");
    EXPECT_TRUE(comesTrue([&] { return ids.size() == 4 && ids.back() == "velmora.first"; }));
}

/// A user without a microphone must not record the played sound by mistake.
TEST_F(DevicesInServer, AnOutputIsTheDefaultInputOnlyByChoice) {
    server.unplug("velmora.microphone");
    EXPECT_TRUE(comesTrue([&] { return server.run("pw-metadata 0").count("velmora.first") == 2; }));
    EXPECT_TRUE(comesTrue([&] { return devices->defaultInput().isEmpty(); }));
    server.plugIn("microphone", "MONO", "media.class = Audio/Source/Virtual");
    EXPECT_TRUE(comesTrue([&] { return devices->defaultInput() == "microphone"; }));
    server.run(
        "pw-metadata 0 default.configured.audio.source '{\"name\":\"velmora.first\"}' Spa:String:JSON");
    EXPECT_TRUE(comesTrue([&] { return devices->defaultInput() == "velmora.first"; }));
}

TEST_F(DevicesInServer, HaveVolumes) {
    // Newer servers don't tell the volumes of an output that has never played.
    Counting source;
    const auto stream = open({.output = "velmora.first"}, source.turn());
    waitForTurns(source);
    const auto volumes = [&] { return devices->list().front().volumes; };
    EXPECT_THAT(volumes(), ElementsAre(1, 1));
    EXPECT_TRUE(devices->setVolumes("velmora.first", {0.5, 0.25}));
    EXPECT_TRUE(comesTrue([&] { return volumes() == std::vector{0.5f, 0.25f}; }));
    EXPECT_FALSE(devices->setVolumes("nobody", {1, 1}));
}

TEST_F(DevicesInServer, KnowTheirCard) {
    const SoundCard card;
    ASSERT_TRUE(comesTrue([&] { return card.id() != SPA_ID_INVALID; }));
    server.plugIn("velmora.card", "FL FR", QString("device.id = %1, card.profile.device = 0").arg(card.id()));
    AudioDevice device;
    const auto becomes = [&](const auto &condition) {
        return comesTrue([&] {
            for (const AudioDevice &each : devices->list())
                if (each.id == "velmora.card")
                    device = each;
            return condition();
        });
    };
    EXPECT_TRUE(becomes([&] { return device.port == "Speakers"; }));
    EXPECT_EQ(device.ports, QStringList({"Speakers", "Headphones"}));
    EXPECT_EQ(device.maker, "Maker");
    EXPECT_EQ(device.model, "Model");
    EXPECT_EQ(device.connection, "usb");

    EXPECT_TRUE(devices->setPort("velmora.card", "Headphones"));
    EXPECT_EQ(device.isPlugged, std::nullopt);
    EXPECT_TRUE(becomes([&] { return device.port == "Headphones"; }));
    EXPECT_EQ(device.isPlugged, true);
    // Newer servers set volumes of their own some time after the port has changed.
    EXPECT_TRUE(becomes([&] {
        return devices->setVolumes("velmora.card", {0.5, 0.25}) && device.volumes == std::vector{0.5f, 0.25f};
    }));
    EXPECT_EQ(device.port, "Headphones");
    EXPECT_FALSE(devices->setPort("velmora.card", "Horn"));
}

/// The microphone of a Bluetooth headset is turned on for streams of this class only.
TEST_F(DevicesInServer, ShowThatTheyAreRecorded) {
    const auto stream = open({.input = "velmora.microphone"}, [](const AudioTurn &) {});
    EXPECT_TRUE(comesTrue([&] { return server.run("pw-cli ls Node").contains("Stream/Input/Audio"); }));
}

TEST_F(DevicesInServer, SoundTheSameToOtherPrograms) {
    Counting source;
    const auto stream = open({.output = "velmora.first"}, source.turn());
    const QByteArray file = server.run(R"(
        cd $XDG_RUNTIME_DIR
        pw-record --target velmora.first --format f32 --properties '{ stream.capture.sink = true }' heard.wav &
        until [ $(wc -c < heard.wav) -gt 200000 ]; do sleep 0.1; done 2> /dev/null
        kill -INT $!
        wait
        cat heard.wav)");
    const auto *samples = reinterpret_cast<const float *>(file.constData() + file.size() % 8);
    const int64_t frames = file.size() / 8;
    int64_t inPlace = 0;
    for (int64_t i = 16; i + 1 < frames; i++) { // starts behind the header of the file
        const int64_t frame = Counting::frameOf(samples[2 * i]);
        inPlace += frame >= 0 && samples[2 * i] == Counting::sample(0, frame) &&
                   samples[2 * i + 1] == Counting::sample(1, frame) &&
                   samples[2 * i + 2] == Counting::sample(0, frame + 1);
    }
    // On a busy machine, the server may lose turns, or one channel of them, on the way to the other program.
    EXPECT_GT(inPlace, frames / 2);
}

TEST_F(DevicesInServer, GoOnAtTheDefaultWhileTheChosenOneIsAway) {
    server.plugIn("headset", "FL FR FC");
    ASSERT_TRUE(comesTrue([&] { return devices->list().size() == 4; }));
    repeat([&] {
        const Recording first(*devices, "velmora.first", 1'000'000);
        waitFor([&] { return first.length() > 0; });
        Counting source;
        const auto stream = open({.output = "headset"}, source.turn());
        waitForTurns(source);
        EXPECT_EQ(stream->current().output, "headset");
        EXPECT_EQ(source.channels(), 3);
        EXPECT_EQ(first.firstSound(), first.length());

        const int64_t before = source.played();
        server.unplug("headset");
        waitFor([&] { return stream->current().output == "velmora.first"; });
        const int64_t moved = source.played();
        waitForTurns(source);
        EXPECT_EQ(source.channels(), 2);

        server.plugIn("headset", "FL FR FC");
        waitFor([&] { return stream->current().output == "headset"; });
        waitForTurns(source);
        const Stretch stretch = findStretch(first);
        if (first.isDisturbed() || !isInPlace(first, stretch))
            return false;
        EXPECT_GE(stretch.source - FadeLength, before);
        EXPECT_LE(stretch.source - FadeLength - 1, moved); // a fade begins with silence
        EXPECT_GE(stretch.length, 5000 - 2 * FadeLength);
        return true;
    });
}

TEST_F(DevicesInServer, FollowTheDefaultWithoutAClick) {
    repeat([&] {
        server.makeDefault("velmora.first");
        waitFor([&] { return devices->defaultOutput() == "velmora.first"; });
        const Recording first(*devices, "velmora.first", 1'000'000);
        const Recording second(*devices, "velmora.second", 1'000'000);
        waitFor([&] { return first.length() > 0 && second.length() > 0; });
        const auto stream = open({.output = AudioRoute::Default}, [](const AudioTurn &turn) {
            for (int channel = 0; channel < turn.output.count(); channel++)
                std::fill_n(turn.output.samples<float>(channel), turn.frames, 0.5f);
        });
        const auto plays = [](const Recording &recording) {
            return recording.sample(0, recording.length() - 1) == 0.5;
        };
        waitFor([&] { return plays(first); });
        server.makeDefault("velmora.second");
        waitFor([&] { return plays(second); });
        EXPECT_EQ(stream->current().output, "velmora.second");
        if (first.isDisturbed() || second.isDisturbed())
            return false;
        EXPECT_LT(steepestStep(first, first.firstSound()), 0.002);
        EXPECT_LT(steepestStep(second, 0), 0.002);
        return true;
    });
}

TEST_F(DevicesInServer, OutliveTheServer) {
    Counting source;
    const auto stream = open({.output = AudioRoute::Default}, source.turn());
    waitForTurns(source);

    server.signal("pipewire", SIGKILL);
    ASSERT_TRUE(comesTrue([&] { return stream->current() == AudioRoute(); }));
    EXPECT_THAT(devices->list(), IsEmpty());
    EXPECT_FALSE(devices->open({.output = AudioRoute::Default}, source.turn()));

    ASSERT_TRUE(comesTrue([&] { return stream->current().output == "velmora.first"; }));
    waitForTurns(source);
}

TEST_F(DevicesInServer, DontWaitForAServerThatHangs) {
    server.signal("pipewire", SIGSTOP);
    const std::unique_ptr<Devices> others = Devices::ofServer();
    const auto begin = others->now();
    EXPECT_THAT(others->list(), IsEmpty());
    EXPECT_FALSE(others->open({.output = AudioRoute::Default}, [](const AudioTurn &) {}));
    EXPECT_LT(others->now() - begin, 5s);

    server.signal("pipewire", SIGCONT);
    EXPECT_TRUE(comesTrue([&] { return others->list().size() == 3; }));
}

TEST_F(DevicesInServer, RunAtTheRateThatAStreamWishesFor) {
    // With newer servers, virtual outputs that support any rate stay at 48000 Hz.
    server.plugIn("headset", "FL FR", "audio.rate = 44100");
    ASSERT_TRUE(comesTrue([&] { return devices->list().size() == 4; }));
    EXPECT_EQ(devices->list().back().rate, 48000);
    Counting source;
    const auto stream = open({.output = "headset", .rate = 44100, .frames = 256}, source.turn());
    waitForTurns(source);
    EXPECT_EQ(source.rate(), 44100);
    EXPECT_EQ(stream->current(), (AudioRoute{"headset", "", 44100, 256}));
    EXPECT_TRUE(comesTrue([&] { return devices->list().back().rate == 44100; }));
    EXPECT_EQ(devices->list().back().bits, 32);
}

TEST_F(DevicesInServer, TellWhenAFrameIsHeard) {
    repeat([&] {
        const Recording recording(*devices, "velmora.first", 1'000'000);
        waitFor([&] { return recording.length() > 0; });
        Counting source;
        const auto stream = open({.output = "velmora.first"}, source.turn());
        waitForTurns(source);
        if (recording.isDisturbed())
            return false;
        EXPECT_NEAR(
            std::chrono::duration<double>(recording.timeOf(recording.firstSound()) - source.begin()).count() *
                48000,
            0, 1);
        return true;
    });
}

TEST_F(DevicesInServer, TellHowLateTheyAre) {
    const SlowOutput output(100'000'000);
    EXPECT_TRUE(comesTrue([&] { return devices->list().back().latency == 4800; }));
    EXPECT_EQ(devices->list().front().latency, 0);

    std::atomic<std::chrono::nanoseconds> delay;
    const auto stream = open({.output = "slow", .input = "velmora.first"},
                             [&](const AudioTurn &turn) { delay = turn.heard - turn.captured; });
    EXPECT_TRUE(comesTrue([&] { return delay.load() == 100ms; }));
}

TEST_F(DevicesInServer, RecordAndPlayInOneTurn) {
    repeat([&] {
        Counting speaker;
        const auto voice = open({.output = "velmora.microphone"}, speaker.turn());
        const Recording heard(*devices, "velmora.second", 1'000'000);
        const auto stream =
            open({.output = "velmora.second", .input = AudioRoute::Default}, [](const AudioTurn &turn) {
                DeviceThread::begin();
                for (int channel = 0; channel < turn.output.count(); channel++)
                    std::copy_n(turn.input.samples<float>(channel), turn.frames,
                                turn.output.samples<float>(channel));
            });
        waitFor([&] { return heard.firstSound() + 20'000 < heard.length(); });
        // Frames may also get lost on the way from the speaker, which no recording notices.
        return !heard.isDisturbed() && isInPlace(heard, findStretch(heard));
    });
}

} // namespace
