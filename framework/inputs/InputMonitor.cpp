#include "framework/inputs/InputMonitor.h"

#include "framework/inputs/QMRecorderSource.h"
#include "framework/playback/QMOutputDevice.h"
#include "framework/playback/QMSpeakers.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <cmath>

using platform::AudioBuffers;
using platform::AudioTurn;
using platform::Devices;
using platform::Notice;
using platform::Result;
using platform::StreamDescription;

static constexpr int64_t Room = 40960;      // frames
static constexpr double Excess = 0.05;      // seconds of additional sound that are dropped
static constexpr double Smoothing = 0.5;    // seconds over which the number of waiting frames is averaged
static constexpr double Settling = 2;       // seconds in which that number returns to its target
static constexpr double MostChange = 0.005; // of the speed
static constexpr int64_t Fade = 256;        // frames
// The length of turns, in frames, with which one hears oneself almost at once.
static constexpr int64_t ShortTurn = 256;

MonitorFeed::MonitorFeed(int channels) : ring(channels, Room) {}

void MonitorFeed::push(const AudioBuffers &channels, const AudioTurn &turn) {
    rate = turn.rate;
    length = turn.frames;
    ring.write(channels, turn.frames);
}

InputMonitor::InputMonitor(int configuration, double reserve) :
    _configuration(configuration),
    _reserve(reserve),
    _feed(std::make_shared<MonitorFeed>(QMRecorderSource::channelsOf(configuration))),
    _map(std::make_unique<const QMChannelMap>()),
    _varispeed(_feed->ring.channels(),
               [this](const AudioBuffers &to, int64_t frames) { return _feed->ring.read(to, frames); }),
    _block(StreamDescription::native(0, _feed->ring.channels()), AudioTurn::MostFrames) {
    platform::UserDefaults::standard().observe(this, "QMOutputDevice", &InputMonitor::followSettings);
    platform::Notifications::observe(this, DeviceSettingsChanged, nullptr,
                                     &InputMonitor::followDeviceSettings);
    connect(&Devices::shared(), &Devices::changed, this, &InputMonitor::followDevice);
}

Result<> InputMonitor::open() {
    _stream.reset();
    auto stream = openOutput([this](const AudioTurn &turn) { play(turn); }, _reserve > 0 ? 0 : ShortTurn);
    if (!stream)
        return stream.error();
    _stream = std::move(*stream);
    followDevice();
    return {};
}

void InputMonitor::followSettings(const Notice &) {
    (void)open(); // if this fails, it is tried again when there is a device
}

void InputMonitor::followDeviceSettings(const Notice &notice) {
    if (notice.details.toInt() == QMChannelMap::Output)
        followSettings(notice);
}

void InputMonitor::followDevice() {
    if (!_stream)
        (void)open();
    else if (const auto map = mapOfOutput(*_stream))
        _map.publish(std::make_unique<const QMChannelMap>(*map));
}

void InputMonitor::play(const AudioTurn &turn) {
    const double speed = speedFor(turn);
    if (_isFilling)
        return;
    const int64_t frames = _varispeed.process(_block.buffers(), turn.frames, speed);
    put(turn, frames);
    if (frames < turn.frames)
        _isFilling = true;
}

/// Returns how many frames of the input to use for each frame that is played.
double InputMonitor::speedFor(const AudioTurn &turn) {
    const double rate = _feed->rate, needed = double(turn.frames) * rate / turn.rate;
    const auto length = double(_feed->length), count = double(_feed->ring.count());
    // The number of frames just after a turn of the input. Between two clocks, one more turn of the output
    // may come before the input's next one.
    const double most = needed + length + double(platform::Varispeed::Block) + _reserve * rate;
    const double average = most - std::max(0.0, length - needed) / 2;
    const bool begins = _isFilling && rate > 0 && count >= most;
    if (begins || count > most + (Excess + _reserve) * rate) {
        _feed->ring.drop(int64_t(count - most));
        _isFilling = false;
        _waiting = average;
        _faded = 0;
    } else if (!_isFilling) {
        _waiting += (count - _waiting) * std::min(1.0, double(turn.frames) / (turn.rate * Smoothing));
    }
    const double change = (_waiting - average) / (rate * Settling);
    return rate / turn.rate * (1 + std::clamp(change, -MostChange, MostChange));
}

void InputMonitor::put(const AudioTurn &turn, int64_t frames) {
    const int outputs = turn.output.count();
    const QMChannelMap map = _map.read([&](const QMChannelMap &map) { return map.fittedTo(outputs); });
    const float volume = outputs == 1 ? 0.5F : 1; // a single channel plays both sides
    const int64_t faded = _faded;
    const auto add = [&](int channel, int speaker) {
        const float *from = _block.buffers().samples<const float>(channel);
        float *to = turn.output.samples<float>(map.channels[size_t(speaker)]);
        for (int64_t i = 0; i < frames; i++)
            to[i] += from[i] * volume * float(std::min(faded + i, Fade)) / float(Fade);
    };
    // A single track is always played in front; several are played at their positions.
    const auto &tracks = QMRecorderSource::tracksOf(_configuration);
    int channel = 0;
    for (const auto &[type, channels] : tracks) {
        const int place = tracks.size() > 1 ? type : channels == 1 ? 2 : 0;
        const QMSpeakers speakers = QMSpeakers::forType(place, channels, map.layout());
        add(channel, speakers.left);
        if (speakers.right != speakers.left)
            add(channel + channels - 1, speakers.right);
        channel += channels;
    }
    _faded = std::min(faded + frames, Fade);
}
