#include "tests/support/FakeDevices.h"

#include "platform/audio/StreamPosition.h"
#include "tests/support/DeviceThread.h"

#include <algorithm>
#include <cmath>
#include <thread>

using namespace platform;

constexpr int64_t TurnLength = 512;

static std::chrono::nanoseconds duration(double frames, double rate) {
    return std::chrono::nanoseconds(std::llround(frames / rate * 1e9));
}

class FakeDevices::Stream final : public AudioStream {
public:
    Stream(FakeDevices &devices, const AudioRoute &route, Turn turn) :
        _devices(devices), _route(route), _turn(std::move(turn)) {}
    ~Stream() override {
        const std::lock_guard lock(_devices._mutex);
        std::erase(_devices._streams, this);
    }

    AudioRoute current() const override {
        const std::lock_guard lock(_devices._mutex);
        const auto id = [](const Device *device) { return device ? device->description.id : QString(); };
        const Device *device = clock();
        return device ? AudioRoute{id(output()), id(input()), device->description.rate, TurnLength}
                      : AudioRoute();
    }

    /// Returns the device that determines the turns of this stream.
    Device *clock() const { return output() ? output() : input(); }

    const AudioRoute &route() const { return _route; }
    bool uses(const Device *device) const { return output() == device || input() == device; }

    void take() {
        const StreamDescription format = StreamDescription::native(clock()->description.rate, 0);
        if (std::exchange(_clock, clock()->number) != clock()->number)
            _positions.change();
        const int64_t position = _positions.of(clock()->frames, TurnLength, format.rate, _devices.now());
        const AudioBlock recorded(format.withChannels(input() ? int(input()->description.inputs.size()) : 0),
                                  TurnLength);
        const AudioBlock played(format.withChannels(output() ? int(output()->description.outputs.size()) : 0),
                                TurnLength);
        for (int channel = 0; channel < recorded.buffers().count(); channel++)
            for (int64_t i = 0; i < TurnLength; i++)
                recorded.buffers().samples<float>(channel)[i] = input()->sound(channel, input()->frames + i);

        const auto delay = [&](const Device *device) {
            return device ? duration(double(device->description.latency), format.rate)
                          : std::chrono::nanoseconds();
        };
        const AudioTime now = _devices.now();
        const AudioTurn turn = {recorded.buffers(), played.buffers(),     TurnLength,           position,
                                format.rate,        now - delay(input()), now + delay(output())};
        {
            const DeviceThread watched;
            _turn(turn);
        }
        for (int channel = 0; channel < played.buffers().count(); channel++)
            std::transform(output()->played[size_t(channel)].end() - TurnLength,
                           output()->played[size_t(channel)].end(), played.buffers().samples<float>(channel),
                           output()->played[size_t(channel)].end() - TurnLength, std::plus());
    }

private:
    Device *output() const {
        Device *device = _devices.find(_route.output, _devices._defaultOutput);
        return device || _route.output.isEmpty() ? device : _devices.find(_devices._defaultOutput, {});
    }
    Device *input() const { return _devices.find(_route.input, _devices._defaultInput); }

    FakeDevices &_devices;
    const AudioRoute _route;
    const Turn _turn;
    int _clock = 0; ///< the number of the device that gave the last turn
    StreamPosition _positions;
};

FakeDevices::FakeDevices() : _usual(replaceShared(this)) {
    plugIn({.id = "speaker",
            .name = "Speaker",
            .outputs = {"FL", "FR"},
            .rate = 48000,
            .rates = {44100, 48000}});
    plugIn(
        {.id = "microphone", .name = "Microphone", .inputs = {"FL", "FR"}, .rate = 48000, .rates = {48000}});
}

FakeDevices::~FakeDevices() { replaceShared(_usual); }

FakeDevices::Device *FakeDevices::find(const QString &id, const QString &defaultId) {
    const auto found = _devices.find(id == AudioRoute::Default ? defaultId : id);
    return found == _devices.end() ? nullptr : &found->second;
}

void FakeDevices::change(const std::function<void()> &change) {
    {
        const std::lock_guard lock(_mutex);
        change();
    }
    Q_EMIT changed();
}

void FakeDevices::plugIn(const AudioDevice &device) {
    change([&] {
        _devices[device.id] = {.description = device,
                               .number = ++_plugged,
                               .next = _now,
                               .played = std::vector<std::vector<float>>(size_t(device.outputs.size()))};
    });
}

void FakeDevices::unplug(const QString &id) {
    change([&] { _devices.erase(id); });
}

void FakeDevices::setRate(const QString &id, double rate) {
    change([&] { _devices.at(id).description.rate = rate; });
}

Result<> FakeDevices::setVolumes(const QString &id, const std::vector<float> &volumes) {
    change([&] { _devices.at(id).description.volumes = volumes; });
    return {};
}

Result<> FakeDevices::setPort(const QString &id, const QString &port) {
    change([&] { _devices.at(id).description.port = port; });
    return {};
}

void FakeDevices::setPrograms(const std::vector<platform::AudioProgram> &programs) {
    change([&] { _programs = programs; });
}

void FakeDevices::makeDefault(const QString &id) {
    change([&] { (_devices.at(id).description.outputs.isEmpty() ? _defaultInput : _defaultOutput) = id; });
}

void FakeDevices::setSpeed(const QString &id, double speed) {
    const std::lock_guard lock(_mutex);
    _devices.at(id).speed = speed;
}

void FakeDevices::setSound(const QString &id, std::function<float(int, int64_t)> sound) {
    const std::lock_guard lock(_mutex);
    _devices.at(id).sound = std::move(sound);
}

std::vector<float> &FakeDevices::played(const QString &id, int channel) {
    const std::lock_guard lock(_mutex);
    return _devices.at(id).played.at(size_t(channel));
}

void FakeDevices::stall(double seconds) {
    const std::lock_guard lock(_mutex);
    _now = _now.load() + duration(seconds, 1);
    for (auto &[id, device] : _devices)
        for (; device.next < _now.load(); device.frames += TurnLength)
            device.next += duration(TurnLength, device.description.rate * device.speed);
}

int FakeDevices::users(const QString &id) const {
    const std::lock_guard lock(_mutex);
    return int(std::ranges::count_if(_streams,
                                     [&](const Stream *stream) { return stream->uses(&_devices.at(id)); }));
}

double FakeDevices::wishedRate(const QString &id) const {
    const std::lock_guard lock(_mutex);
    double rate = 0;
    for (const Stream *stream : _streams)
        if (stream->uses(&_devices.at(id)))
            rate = stream->route().rate;
    return rate;
}

void FakeDevices::run(double seconds) {
    const AudioTime end = _now.load() + duration(seconds, 1);
    while (runNextTurn(end))
        continue;
    _now = end;
}

bool FakeDevices::runNextTurn(AudioTime end) {
    const std::lock_guard lock(_mutex);
    const auto next =
        std::ranges::min_element(_devices, {}, [](const auto &entry) { return entry.second.next; });
    if (next == _devices.end() || next->second.next >= end)
        return false;
    Device &device = next->second;
    _now = device.next;
    device.next += duration(TurnLength, device.description.rate * device.speed);
    for (std::vector<float> &channel : device.played)
        channel.resize(channel.size() + TurnLength);
    for (Stream *stream : _streams)
        if (stream->clock() == &device)
            stream->take();
    device.frames += TurnLength;
    return true;
}

void FakeDevices::runWhile(const std::function<void()> &work) {
    std::jthread thread([this](const std::stop_token &stop) {
        while (!stop.stop_requested()) {
            run(0.01);
            // Gives other threads a chance to lock.
            std::this_thread::sleep_for(std::chrono::microseconds(20));
        }
    });
    work();
}

std::vector<AudioDevice> FakeDevices::list() const {
    const std::lock_guard lock(_mutex);
    std::vector<AudioDevice> list;
    for (const auto &[id, device] : _devices)
        list.push_back(device.description);
    return list;
}

QString FakeDevices::defaultOutput() const {
    const std::lock_guard lock(_mutex);
    return _defaultOutput;
}

QString FakeDevices::defaultInput() const {
    const std::lock_guard lock(_mutex);
    return _defaultInput;
}

std::vector<platform::AudioProgram> FakeDevices::programs() const {
    const std::lock_guard lock(_mutex);
    return _programs;
}

Result<std::unique_ptr<AudioStream>> FakeDevices::open(const AudioRoute &route, AudioStream::Turn turn) {
    auto stream = std::make_unique<Stream>(*this, route, std::move(turn));
    const std::lock_guard lock(_mutex);
    if (!stream->clock())
        return Error{"Devices", 2, "There is no such sound device."};
    _streams.push_back(stream.get());
    return stream;
}
