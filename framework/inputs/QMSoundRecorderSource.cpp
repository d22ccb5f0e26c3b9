#include "framework/inputs/QMSoundRecorderSource.h"

#include "framework/inputs/InputStream.h"
#include "framework/playback/QMDeviceWish.h"
#include "framework/playback/QMOutputDevice.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Numbers.h"
#include "platform/system/UserDefaults.h"

#include <QTimer>
#include <algorithm>
#include <cmath>
#include <span>

using namespace std::chrono_literals;
using platform::AudioBuffers;
using platform::AudioDevice;
using platform::AudioRoute;
using platform::AudioTurn;
using platform::Devices;
using platform::Notifications;
using platform::Result;
using platform::StreamDescription;

/// The time that a device needs to apply a change.
static constexpr auto Answer = 200ms;

QMSoundRecorderSource::QMSoundRecorderSource() :
    _id(AudioRoute::Default),
    _routing(std::make_unique<const Routing>(Routing{configuration(), {}})),
    _mix(StreamDescription::native(0, 1), AudioTurn::MostFrames) {
    connect(&Devices::shared(), &Devices::changed, this, &QMSoundRecorderSource::follow);
    Notifications::observe(this, DeviceSettingsChanged, nullptr, &QMSoundRecorderSource::followSettings);
}

QMSoundRecorderSource::~QMSoundRecorderSource() { stopPushing(); }

std::optional<AudioDevice> QMSoundRecorderSource::inputDevice() const {
    return _id == AudioRoute::Default ? deviceWithType("defaultInput") : deviceWithId(_id);
}

void QMSoundRecorderSource::setDevice(const QMDeviceDescription &description) {
    const bool isDefault = description.text("id") == "defaultInput";
    const auto device = deviceWithType(description.text("id"));
    _device = isDefault || device ? description : QMDeviceDescription::systemDefault(QMChannelMap::Input);
    const QString port = description.text("source");
    if (device && device->port != port && device->ports.contains(port))
        QMErrorPresenter::presentFailure(Devices::shared().setPort(device->id, port));

    beginAnew();
    moveTo(isDefault || !device ? QString(AudioRoute::Default) : device->id);
}

void QMSoundRecorderSource::moveTo(const QString &id) {
    _id = id;
    _asked.invalidate();
    _volumesLocked = platform::UserDefaults::standard().boolean("QMInputVolumesLocked") &&
                     std::abs(volume(0) - volume(1)) < 0.001;
    _knownRate = 0;
    if (runningState()) {
        _stream.reset();
        (void)openDevice(); // or as soon as a device is available
    }
    updateRouting();
    tell();
}

void QMSoundRecorderSource::setSettings(const QVariantMap &settings) {
    _channels = settings["channels"].toList();
    updateRouting();
}

void QMSoundRecorderSource::setConfiguration(int configuration) {
    QMBufferedRecorderSource::setConfiguration(configuration);
    updateRouting();
}

Result<> QMSoundRecorderSource::startPushing() {
    _keepAwake = std::make_unique<platform::KeepAwake>(tr("Recording in progress"));
    updateRouting();
    return openDevice();
}

void QMSoundRecorderSource::stopPushing() {
    _stream.reset();
    _keepAwake.reset();
    _knownRate = 0;
    updateRouting();
}

Result<> QMSoundRecorderSource::openDevice() {
    _position.change(); // the device's thread doesn't use this now
    auto stream = openInput(_id, [this](const AudioTurn &turn) { hear(turn); });
    if (!stream)
        return stream.error();
    _stream = std::move(*stream);
    return {};
}

std::optional<platform::Error> QMSoundRecorderSource::problem() const {
    if (!runningState() || (_stream && !_stream->current().input.isEmpty()))
        return {};
    if (const Result<> available = Devices::shared().areAvailable(); !available)
        return available.error();
    return platform::Error{"QMSoundRecorderSource", 1,
                           tr("“%1” is not connected.").arg(_device.text("source"))};
}

void QMSoundRecorderSource::follow() {
    if (runningState() && !_stream)
        (void)openDevice();
    updateRouting();
    tellRate();
    tell();
}

/// Reports a changed rate as a marker in the recording.
void QMSoundRecorderSource::tellRate() {
    const auto device = inputDevice();
    if (!runningState() || !device)
        return;
    const double before = std::exchange(_knownRate, device->rate);
    if (before == 0 || before == device->rate)
        return;
    const QString title = tr("Sample rate changed to %1 kHz").arg(device->rate / 1000);
    Notifications::post(TitleChanged, shared_from_this(),
                        QVariant::fromValue(Title{title, Devices::shared().now(), true}));
}

QMChannelMap QMSoundRecorderSource::channelMap() const {
    const auto device = inputDevice();
    return device ? QMChannelMap::forDevice(*device, QMChannelMap::Input, _channels) : QMChannelMap();
}

void QMSoundRecorderSource::updateRouting() {
    _routing.publish(std::make_unique<const Routing>(Routing{configuration(), channelMap()}));
}

/// The speakers that are recorded into one channel: two, or the same one twice.
using Pair = std::pair<size_t, size_t>;

static std::span<const Pair> speakersOf(int configuration) {
    static constexpr Pair Alone[] = {{0, 0}, {1, 1}, {2, 2}, {3, 3}, {4, 4}, {5, 5}};
    static constexpr Pair Mono = {0, 1}, BackMono = {2, 3}, WithCentre[] = {{0, 0}, {1, 1}, {4, 4}};
    switch (configuration) {
    case QMRecorderSource::Mono:
        return {&Mono, 1};
    case QMRecorderSource::BackMono:
        return {&BackMono, 1};
    case QMRecorderSource::Centre:
        return {&Alone[4], 1};
    case QMRecorderSource::Stereo:
        return {Alone, 2};
    case QMRecorderSource::BackStereo:
        return {&Alone[2], 2};
    case QMRecorderSource::StereoAndCentre:
        return WithCentre;
    default: // all speakers, beginning with the front left one
        return {Alone, size_t(configuration - 2)};
    }
}

AudioBuffers QMSoundRecorderSource::select(const AudioTurn &turn, const Routing &routing) const {
    const QMChannelMap map = routing.map.fittedTo(turn.input.count());
    AudioBuffers selected;
    for (const auto &[one, other] : speakersOf(routing.configuration)) {
        const int first = map.channels[one], second = map.channels[other];
        if (first == second) {
            selected.add(turn.input[first]);
            continue;
        }
        auto *sum = _mix.buffers().samples<float>(0);
        for (int64_t i = 0; i < turn.frames; i++)
            sum[i] = turn.input.samples<float>(first)[i] + turn.input.samples<float>(second)[i];
        selected.add(_mix.buffers()[0]);
    }
    return selected;
}

void QMSoundRecorderSource::hear(const AudioTurn &heard) {
    if (heard.input.count() == 0)
        return;
    AudioTurn turn = heard;
    turn.position = _position.of(turn.position, turn.frames, turn.rate, turn.captured);
    _routing.read([&](const Routing &routing) { pushData(select(turn, routing), turn); });
}

bool QMSoundRecorderSource::canSetVolume(int) const {
    const auto device = inputDevice();
    return device && !device->volumes.empty();
}

/// Returns the volume of the device's channel for a side, as a factor.
static float &volumeOf(std::vector<float> &volumes, const QMChannelMap &map, int side) {
    return volumes[std::min(size_t(map.channels[size_t(side)]), volumes.size() - 1)];
}

float QMSoundRecorderSource::volume(int side) const {
    if (_asked.isValid() && !_asked.hasExpired(Answer / 1ms))
        return _askedVolumes[size_t(side)];
    auto device = inputDevice();
    return device && !device->volumes.empty()
               ? std::min(1.0F, std::cbrt(volumeOf(device->volumes, channelMap(), side)))
               : 0;
}

Result<> QMSoundRecorderSource::setVolume(int side, float volume) {
    std::array<float, 2> volumes = {this->volume(0), this->volume(1)};
    volumes[size_t(side)] = volume;
    if (_volumesLocked)
        volumes[size_t(1 - side)] = volume;
    return setVolumes(volumes);
}

void QMSoundRecorderSource::setVolumesLocked(bool locked) {
    _volumesLocked = locked;
    const float mean = (volume(0) + volume(1)) / 2;
    if (locked && canSetVolume(0))
        QMErrorPresenter::presentFailure(setVolumes({mean, mean}));
}

Result<> QMSoundRecorderSource::setVolumes(const std::array<float, 2> &volumes) {
    auto device = inputDevice();
    if (!device || device->volumes.empty())
        return platform::Error{"QMSoundRecorderSource", 2,
                               tr("The volume of “%1” can't be set.").arg(_device.text("source"))};
    for (int side = 0; side < 2; side++)
        volumeOf(device->volumes, channelMap(), side) = std::pow(volumes[size_t(side)], 3.0F);
    _askedVolumes = volumes;
    _asked.start();
    // Reports the volume that the device has set by then.
    QTimer::singleShot(Answer, this, &QMSoundRecorderSource::tell);
    return Devices::shared().setVolumes(device->id, device->volumes);
}

QString QMSoundRecorderSource::hardwareQuality() const {
    const auto device = inputDevice();
    const double rate = device ? device->rate : _stream ? _stream->current().rate : 0;
    if (rate == 0)
        return tr("unknown");
    const QString kilohertz = platform::shownNumber(rate / 1000, 1);
    return !device || device->bits == 0 ? tr("%1 kHz").arg(kilohertz)
                                        : tr("%1 bit / %2 kHz").arg(QString::number(device->bits), kilohertz);
}

void QMSoundRecorderSource::adjustHardwareToRate(double rate) {
    const auto device = inputDevice();
    if (!device)
        return;
    QMDeviceWish wish = QMDeviceWish::forDevice(*device, QMChannelMap::Input);
    wish.rate = rate;
    wish.store(*device, QMChannelMap::Input);
    QTimer::singleShot(5 * Answer, this, [this, rate] {
        const auto device = inputDevice();
        const bool isMet = !device || device->rate == rate || // an idle device reports its default rate
                           (!runningState() && std::ranges::find(device->rates, rate) != device->rates.end());
        if (!isMet)
            QMErrorPresenter::showMessage(tr("The device keeps its own quality"),
                                          tr("The hardware quality could not be adjusted exactly to "
                                             "the specified quality."));
    });
}
