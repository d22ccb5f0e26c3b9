#include "framework/playback/QMMixerPlayer.h"

#include "framework/model/QMDataFragment.h"
#include "framework/playback/QMDeviceWish.h"
#include "framework/playback/QMMixerSource.h"
#include "framework/playback/QMOutputDevice.h"
#include "framework/playback/QMPlaybackListener.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/QMEffectChain.h"
#include "platform/system/UserDefaults.h"
#include "tests/framework/playback/JudgedMix.h"
#include "tests/support/AudioServer.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Gain.h"
#include "tests/support/LateUnit.h"
#include "tests/support/Playing.h"
#include "tests/support/Recording.h"

#include <atomic>
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <thread>

using namespace std::chrono_literals;
using platform::UserDefaults;

namespace {

using Samples = std::vector<float>;

/// Returns the largest step between two neighbouring samples.
float biggestStep(const Samples &samples) {
    float biggest = 0;
    for (size_t i = 1; i < samples.size(); i++)
        biggest = std::max(biggest, std::abs(samples[i] - samples[i - 1]));
    return biggest;
}

constexpr size_t Fade = 500; // in frames

} // namespace

TEST(QMMixerPlayer, DevicesGetEachFrameInItsPlaceAtAnyRate) {
    for (const double rate : {48000.0, 44100.0, 96000.0}) {
        FakeDevices devices;
        const auto player = playerOf({ramp(400'000, rate)}, {0, 400'000});
        ASSERT_TRUE(player->start());
        run(devices, *player, 2.5);
        const Samples &left = devices.played("speaker", 0);
        ASSERT_GE(left.size(), 120'000U);
        for (size_t i = Fade; i < 120'000; i++)
            ASSERT_NEAR(left[i], double(i) * rate / 48000 / 400'000, rate == 48000 ? 1e-7 : 1e-5)
                << rate << " " << i;
        EXPECT_EQ(left, devices.played("speaker", 1));
        stop(devices, *player);
    }
}

TEST(QMMixerPlayer, SoundsLikeTheMixOfTheSameTracks) {
    Samples stereo;
    for (int i = 0; i < 60'000; i++) {
        stereo.push_back(std::sin(float(i) * 0.01F) / 4);
        stereo.push_back(std::sin(float(i) * 0.013F) / 4);
    }
    const auto first = trackOf(dataOf(stereo, 2, 48000));
    first->metadata()->setValue("volume", 0.5);
    first->volumes()->replaceVolumesWith({{0, 1}, {30'000, 0.2F}, {50'000, 1.5F}});
    const auto panned = ramp(30'000);
    panned->setOffset(20'000);
    panned->pannings()->replaceVolumesWith({{0, -0.5F}, {29'000, 0.3F}});
    panned->setEffects({std::make_shared<Gain>(2)});
    const auto left = ramp(50'000);
    left->metadata()->setValue("type", 0);
    const auto muted = ramp(60'000);
    muted->metadata()->setValue("mute", true);
    const std::vector tracks = {left, panned, muted, first};

    const auto mixer = QMMixerSource::mixTracks(tracks);
    const platform::AudioBlock mixed(mixer->format(), 60'000);
    mixer->start();
    ASSERT_EQ(mixer->retrieveAll(mixed.buffers(), 60'000), 60'000);

    FakeDevices devices;
    const auto player = playerOf(tracks, {0, 60'000});
    ASSERT_TRUE(player->start());
    run(devices, *player, 1.25);
    for (int channel = 0; channel < 2; channel++)
        for (size_t i = Fade; i < 60'000; i++)
            ASSERT_NEAR(devices.played("speaker", channel)[i], mixed.buffers().samples<float>(channel)[i],
                        2e-4)
                << channel << " " << i;
    stop(devices, *player);
}

static void loopsAndFollowsANewRange(const QMEffectChain::Units &effects) {
    FakeDevices devices;
    const auto track = ramp(48'000);
    track->setEffects(effects);
    const auto player = playerOf({track}, {1001, 9000}, true);
    player->jumpTo(5000);
    ASSERT_TRUE(player->start());
    run(devices, *player, 1);
    const Samples &left = devices.played("speaker", 0);
    for (size_t i = Fade; i < 48'000; i++) {
        const size_t place = i < 4000 ? 5000 + i : 1001 + (i - 4000) % 7999;
        ASSERT_NEAR(left[i] * 48'000, place, 0.01) << i;
    }
    EXPECT_GE(player->position(), 1001);
    EXPECT_LT(player->position(), 9000);

    player->setRange({20'000, 30'000}, false);
    run(devices, *player, 0.3);
    EXPECT_EQ(player->position(), 30'000);
    stop(devices, *player);
}

TEST(QMMixerPlayer, LoopsWithoutAMissingFrameAndFollowsANewRange) {
    loopsAndFollowsANewRange({});
    loopsAndFollowsANewRange({std::make_shared<LateUnit>(3000)});
}

TEST(QMMixerPlayer, TracksOfOtherRatesStayInTheirPlaceHoweverOftenItLoops) {
    FakeDevices devices;
    const auto other = ramp(44'100, 44100), timeline = ramp(48'000);
    timeline->metadata()->setValue("mute", true);
    const auto player = playerOf({other, timeline}, {0, 999}, true);
    ASSERT_TRUE(player->start());
    run(devices, *player, 6);
    const Samples &left = devices.played("speaker", 0);
    for (size_t i = Fade; i < 280'000; i++)
        if (const size_t place = i % 999; place > 100 && place < 900)
            ASSERT_NEAR(left[i] * 48'000, place, 2) << i;
    stop(devices, *player);
}

TEST(QMMixerPlayer, GoesOnWithoutAMissingFrameWhenItsRangeGrows) {
    const struct {
        int64_t latency, end, newEnd;
    } cases[] = {{0, 1000, 2000}, {4800, 20'000, 24'000}};
    for (const auto &[latency, end, newEnd] : cases) {
        FakeDevices devices;
        devices.plugIn(
            {.id = "box", .name = "Box", .outputs = {"FL", "FR"}, .rate = 48000, .latency = latency});
        devices.makeDefault("box");
        const auto player = playerOf({ramp(48'000)}, {0, end}, true);
        ASSERT_TRUE(player->start());
        const Samples &left = devices.played("box", 0);
        run(devices, *player, double(end) * 10.3 / 48000);
        const size_t change = left.size();
        const int64_t position = player->position();
        player->setRange({0, newEnd}, true);
        EXPECT_EQ(player->position(), position);
        run(devices, *player, double(newEnd) * 10.3 / 48000);
        int64_t place = 0;
        for (size_t i = 0; i < left.size(); i++) {
            if (i >= Fade)
                ASSERT_NEAR(left[i] * 48'000, place, 0.01) << i - change;
            place = (place + 1) % (i < change ? end : newEnd);
        }
        stop(devices, *player);
    }
}

TEST(QMMixerPlayer, FadesWhereItBeginsJumpsAndStops) {
    FakeDevices devices;
    const auto player = playerOf({trackOf(dataOf(Samples(96'000, 1), 1, 48000))}, {0, 96'000});
    ASSERT_TRUE(player->start());
    run(devices, *player, 0.5);
    player->jumpTo(70'000);
    EXPECT_EQ(player->position(), 70'000) << "at once";
    run(devices, *player, 0.1);
    EXPECT_NEAR(double(player->position()), 70'000 + 4800, 600);
    stop(devices, *player);
    EXPECT_FALSE(player->isPlaying());
    const int64_t position = player->position();
    EXPECT_GT(position, 74'000);

    const Samples &left = devices.played("speaker", 0);
    EXPECT_LT(biggestStep(left), 0.01);
    const auto jump = std::min_element(left.begin() + 1000, left.begin() + 28'000);
    EXPECT_LT(*jump, 0.01);
    EXPECT_EQ(*(jump - 300), 1);
    EXPECT_EQ(*(jump + 300), 1);
    EXPECT_EQ(left.back(), 0);

    ASSERT_TRUE(player->start());
    run(devices, *player, 0.01);
    EXPECT_GE(player->position(), position) << "goes on where it stopped";
    stop(devices, *player);
}

TEST(QMMixerPlayer, WhatTheUserChangesIsHeardAtOnceAndWithoutAClick) {
    FakeDevices devices;
    const auto track = trackOf(dataOf(Samples(480'000, 0.5F), 1, 48000));
    const auto player = playerOf({track}, {0, 480'000});
    ASSERT_TRUE(player->start());
    run(devices, *player, 0.1);
    const auto heardAfter = [&](const std::function<void()> &change) {
        change();
        run(devices, *player, 0.05);
        return std::pair(devices.played("speaker", 0).back(), devices.played("speaker", 1).back());
    };
    using Pair = std::pair<float, float>;
    EXPECT_EQ(heardAfter([&] { track->metadata()->setValue("volume", 0.5); }), Pair(0.25F, 0.25F));
    EXPECT_EQ(heardAfter([&] { track->metadata()->setValue("mute", true); }), Pair(0, 0));
    EXPECT_EQ(heardAfter([&] { track->metadata()->setValue("mute", {}); }), Pair(0.25F, 0.25F));
    EXPECT_EQ(heardAfter([&] { track->volumes()->replaceVolumesWith({{0, 2}}); }), Pair(0.5F, 0.5F));
    EXPECT_EQ(heardAfter([&] { player->setVolume(0.5F); }), Pair(0.25F, 0.25F));
    EXPECT_LT(biggestStep(devices.played("speaker", 0)), 0.01);
    run(devices, *player, 1);
    EXPECT_NEAR(player->leftLevel(), 0.5, 0.01);

    const int64_t before = player->position();
    player->setSpeed(1);
    run(devices, *player, 1);
    EXPECT_NEAR(double(player->position() - before), 96'000, 1100);
    stop(devices, *player);
    EXPECT_EQ(player->leftLevel(), 0);
}

namespace {

/// Takes longer to open than the player reads ahead, while the devices go on.
class SlowUnit : public LateUnit {
public:
    SlowUnit(FakeDevices &devices, int64_t latency) : LateUnit(latency), _devices(devices) {}
    bool initialiseWithFormat(const platform::StreamDescription &format) override {
        for (int i = 0; format.channels == 2 && i < 30; i++) {
            std::this_thread::sleep_for(10ms);
            _devices.run(0.01);
        }
        return LateUnit::initialiseWithFormat(format);
    }

protected:
    std::shared_ptr<QMEffectUnit> another() const override {
        return std::make_shared<SlowUnit>(_devices, latency());
    }

private:
    FakeDevices &_devices;
};

} // namespace

TEST(QMMixerPlayer, EffectsChangeWithoutAGapOrAClick) {
    FakeDevices devices;
    const auto track = ramp(480'000);
    const auto player = playerOf({track}, {0, 480'000});
    ASSERT_TRUE(player->start());
    run(devices, *player, 0.5);
    const auto late = std::make_shared<LateUnit>(2000);
    const auto slow = std::make_shared<SlowUnit>(devices, 30'000);
    const auto gain = std::make_shared<Gain>(1);
    for (const QMEffectChain::Units &rack :
         {QMEffectChain::Units{late}, {late, slow}, {slow, gain, late}, {gain}, {}}) {
        track->setEffects(rack);
        run(devices, *player, 0.5);
    }
    const Samples &left = devices.played("speaker", 0);
    for (size_t i = Fade; i < left.size(); i++)
        ASSERT_NEAR(left[i] * 480'000, i, 0.1);

    track->setEffects({gain});
    run(devices, *player, 0.3);
    gain->setSettings({{"factor", 2}});
    track->setEffects({gain});
    const size_t change = left.size();
    run(devices, *player, 0.3);
    EXPECT_NEAR(left.back() * 480'000, 2 * left.size(), 3);
    EXPECT_NEAR(left[change] * 480'000, change, 1) << "the same unit goes on";
    stop(devices, *player);
}

TEST(QMMixerPlayer, ReadsTheDiskSecondsAheadAlsoBesideATrackWithEffects) {
    struct OnDisk : QMDataFragment {
        OnDisk() : QMDataFragment({}, 48000) {}
        void readData(void *to, int64_t, int64_t bytes) const override {
            std::memset(to, 0, size_t(bytes));
            isRead = true;
        }
        mutable std::atomic<bool> isRead = false;
    };
    const QMSoundQuality quality(48000, 4, 1);
    const auto later = std::make_shared<const OnDisk>();
    const auto track = trackOf(
        QMSoundData(quality, {QMDataFragment::store(quality, Samples(96000, 0.5F).data(), 96000), later}));
    const auto other = ramp(144'000);
    other->setEffects({std::make_shared<Gain>(1)});
    FakeDevices devices;
    const auto player = playerOf({track, other}, {0, 144'000});
    ASSERT_TRUE(player->start());
    EXPECT_TRUE(comesTrue([&] { return later->isRead.load(); }));
    stop(devices, *player);
}

TEST(QMMixerPlayer, EchoesGoOnAfterAnEdit) {
    FakeDevices devices;
    const auto track = ramp(240'000);
    track->setEffects({std::make_shared<LateUnit>(20'000, 2, true)});
    const auto player = playerOf({track}, {0, 240'000});
    ASSERT_TRUE(player->start());
    run(devices, *player, 1);
    player->setRange({0, 240'000}, false);
    run(devices, *player, 1);
    const Samples &left = devices.played("speaker", 0);
    for (size_t i = 20'000; i < left.size(); i++)
        ASSERT_NEAR(left[i] * 240'000, i - 20'000, 0.1) << i;
    stop(devices, *player);
}

TEST(QMMixerPlayer, GoesOnAtTheSamePlaceWhenTheDeviceGoesOrIsChanged) {
    FakeDevices devices;
    devices.plugIn({.id = "headset", .name = "Headset", .outputs = {"FL", "FR"}, .rate = 48000});
    devices.plugIn({.id = "mono", .name = "Mono", .outputs = {"MONO"}, .rate = 44100});
    UserDefaults::standard().setValue("QMOutputDevice", QVariantMap{{"UID", "headset"}});
    const auto player = playerOf({ramp(480'000)}, {0, 480'000});
    ASSERT_TRUE(player->start());
    run(devices, *player, 1);
    const float last = devices.played("headset", 0).back();
    EXPECT_GT(last, 0.09);
    EXPECT_EQ(devices.played("speaker", 0).back(), 0);

    devices.unplug("headset");
    run(devices, *player, 0.5);
    const Samples &speaker = devices.played("speaker", 0);
    const auto next = std::ranges::find_if(speaker, [](float sample) { return sample != 0; });
    EXPECT_NEAR(*next, last, 2.0 / 480'000);

    devices.runWhile(
        [] { UserDefaults::standard().setValue("QMOutputDevice", QVariantMap{{"UID", "mono"}}); });
    run(devices, *player, 0.5);
    EXPECT_EQ(speaker.back(), 0);
    EXPECT_NEAR(devices.played("mono", 0).back() * 480'000, double(player->position()), 600);
    stop(devices, *player);
    UserDefaults::standard().setValue("QMOutputDevice", {});
}

TEST(QMMixerPlayer, TakesOverWhatTheUserSetsForTheDevice) {
    FakeDevices devices;
    const auto player = playerOf({ramp(480'000)}, {0, 480'000});
    ASSERT_TRUE(player->start());
    run(devices, *player, 0.5);
    EXPECT_GT(devices.played("speaker", 0).back(), 0);
    const platform::AudioDevice speaker = *deviceWithId("speaker");
    devices.runWhile([&] {
        QMChannelMap{2, {1, 1, 1, 1, 1, 1}}.store(speaker, QMChannelMap::Output);
        QMDeviceWish{.rate = 44100}.store(speaker, QMChannelMap::Output);
    });
    run(devices, *player, 0.5);
    EXPECT_EQ(devices.played("speaker", 0).back(), 0);
    EXPECT_GT(devices.played("speaker", 1).back(), 0);
    EXPECT_EQ(devices.wishedRate("speaker"), 44100);
    stop(devices, *player);
    UserDefaults::standard().setValue("QMOutputMapspeaker", {});
    UserDefaults::standard().setValue("QMOutputWishspeaker", {});
}

TEST(QMMixerPlayer, ShowsThePositionThatIsHeardAlsoAfterTenMinutes) {
    FakeDevices devices;
    constexpr int64_t Latency = 700;
    devices.plugIn({.id = "slow", .name = "Slow", .outputs = {"FL", "FR"}, .rate = 8000, .latency = Latency});
    devices.makeDefault("slow");
    devices.unplug("speaker"); // playing to it as well would make the test slower
    devices.setSpeed("slow", 1.0002);
    const auto player = playerOf({ramp(5'000'000, 8000)}, {0, 5'000'000});
    ASSERT_TRUE(player->start());
    for (int minute = 0; minute < 10; minute++) {
        run(devices, *player, 60);
        // The device has asked for its last turn at some time within the length of a turn.
        const Samples &played = devices.played("slow", 0);
        const double end = double(played.back()) * 5'000'000;
        EXPECT_GE(double(player->position()), end - 512 - Latency - 2) << minute;
        EXPECT_LE(double(player->position()), end - Latency + 2) << minute;
        EXPECT_NEAR(double(player->position(devices.now() - 10ms)), double(player->position() - 80), 1);
    }
    stop(devices, *player);
}

TEST(QMMixerPlayer, TakesTheChannelsThatTheUserHasChosenForTheDevice) {
    FakeDevices devices;
    devices.plugIn(
        {.id = "box", .name = "Box", .model = "B4", .outputs = {"1", "2", "3", "4"}, .rate = 48000});
    devices.makeDefault("box");
    const QString key = "QMOutputMapQMType:B4:0:4\nbox";
    const auto channelsWith = [&](int right) {
        UserDefaults::standard().setValue(key, QVariantList{QVariantMap{{"id", "fl"}, {"channel", 2}},
                                                            QVariantMap{{"id", "fr"}, {"channel", right}}});
        const auto player = playerOf({trackOf(dataOf(Samples(9600, 0.5F), 1, 48000))}, {0, 9600});
        EXPECT_TRUE(player->start());
        run(devices, *player, 0.1);
        stop(devices, *player);
        QString heard;
        for (int channel = 0; channel < 4; channel++) {
            heard += devices.played("box", channel)[2000] > 0 ? '1' : '0';
            devices.played("box", channel).clear();
        }
        return heard;
    };
    EXPECT_EQ(channelsWith(3), "0011");
    EXPECT_EQ(channelsWith(4), "1100") << "the device has no such channel";
    EXPECT_FALSE(UserDefaults::standard().value(key).isValid());
}

namespace {

class Listener : public QMPlaybackListener {
public:
    void setPlaybackRate(double rate) override { say(QString::number(rate)); }
    void startPushing() override { say("start"); }
    void stopPushing() override { say("stop"); }
    void pushData(const platform::AudioBuffers &buffers, int64_t frames) override {
        const std::lock_guard lock(_mutex);
        const auto *samples = buffers.samples<float>(0);
        heard.insert(heard.end(), samples, samples + frames);
    }
    bool hasSaid(const QString &words, size_t frames) const {
        const std::lock_guard lock(_mutex);
        return _said.endsWith(words) && heard.size() >= frames;
    }
    Samples heard; ///< to be read only after "stop"

private:
    void say(const QString &word) {
        const std::lock_guard lock(_mutex);
        _said += ' ' + word;
    }
    mutable std::mutex _mutex;
    QString _said;
};

} // namespace

TEST(QMMixerPlayer, ListenersHearWhatTheDeviceGets) {
    FakeDevices devices;
    const auto listener = std::make_shared<Listener>();
    const auto player = playerOf({ramp(96'000)}, {0, 96'000});
    player->setListener(listener);
    player->setVolume(0.5F);
    ASSERT_TRUE(player->start());
    run(devices, *player, 0.2);
    ASSERT_TRUE(comesTrue([&] { return listener->hasSaid(" 48000 start", 8192); }));

    devices.setRate("speaker", 44100);
    run(devices, *player, 0.05);
    ASSERT_TRUE(comesTrue([&] { return listener->hasSaid("start 44100", 8192); }));
    run(devices, *player, 0.2);
    stop(devices, *player);
    ASSERT_TRUE(comesTrue([&] { return listener->hasSaid("44100 stop", 16'192); }));

    Samples played = devices.played("speaker", 0);
    while (played.back() == 0)
        played.pop_back();
    Samples &heard = listener->heard;
    while (heard.back() == 0)
        heard.pop_back();
    EXPECT_TRUE(std::equal(heard.begin(), heard.begin() + 8192, played.begin()));
    EXPECT_TRUE(std::equal(heard.end() - 8000, heard.end(), played.end() - 8000));
}

/// Returns whether a device of the sound server received a ramp without a gap, for as long as it was
/// recorded.
static bool arrivesWhole(platform::Devices &devices) {
    constexpr int64_t Length = 441'000, Recorded = 60'000;
    const Recording recording(devices, devices.defaultOutput(), Recorded);
    const auto player = playerOf({ramp(Length, 44100)}, {0, Length});
    EXPECT_TRUE(player->start());
    std::this_thread::sleep_for(std::chrono::seconds(2)); // the main thread is busy
    const bool isComplete = recording.length() == Recorded;
    player->stop();
    const int64_t begin = recording.firstSound() + int64_t(Fade);
    if (!isComplete || begin > Recorded / 2)
        return false;
    for (int64_t i = begin; i < Recorded; i++) {
        const double place = double(recording.sample(0, begin)) + double(i - begin) * 44100 / 48000 / Length;
        if (std::abs(double(recording.sample(0, i)) - place) > 1e-5)
            return false;
    }
    return true;
}

/// Returns whether a device of the sound server received the same mix as another program makes of the tracks.
static bool arrivesMixed(platform::Devices &devices) {
    const JudgedMix mix;
    constexpr int64_t Recorded = 80'000;
    const Recording recording(devices, devices.defaultOutput(), Recorded);
    EXPECT_TRUE(comesTrue([&] { return recording.length() > 0; }));
    const auto player = playerOf(mix.tracks, {0, mix.length()});
    EXPECT_TRUE(player->start());
    EXPECT_TRUE(comesTrue([&] { return recording.length() == Recorded; }));
    const int64_t begin = recording.firstSound();
    if (recording.isDisturbed() || begin + mix.length() > Recorded)
        return false;
    for (int64_t i = Fade; i < mix.length(); i++)
        for (int channel = 0; channel < 2; channel++)
            if (std::abs(recording.sample(channel, begin + i) - mix.sample(channel, i)) > 1e-5)
                return false;
    return true;
}

TEST(QMMixerPlayer, ASoundServerGetsEachFrameInItsPlace) {
    const AudioServer server;
    const std::unique_ptr<platform::Devices> devices = platform::Devices::ofServer();
    platform::Devices *const usual = platform::Devices::replaceShared(devices.get());
    EXPECT_TRUE(comesTrue([&] { return !devices->defaultOutput().isEmpty(); }));
    for (const auto &arrives : {arrivesWhole, arrivesMixed}) {
        bool arrived = false;
        for (int attempt = 0; attempt < 20 && !arrived; attempt++) // a busy machine causes gaps itself
            arrived = arrives(*devices);
        EXPECT_TRUE(arrived);
    }
    platform::Devices::replaceShared(usual);
}
