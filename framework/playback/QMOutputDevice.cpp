#include "framework/playback/QMOutputDevice.h"

#include "platform/system/UserDefaults.h"

#include <algorithm>

using platform::AudioDevice;
using platform::Devices;
using platform::UserDefaults;

QMOutputMap QMOutputMap::forOutputs(int outputs) {
    return {.outputs = outputs, .layout = std::clamp(outputs, 2, 6)};
}

QMOutputMap QMOutputMap::forDevice(const AudioDevice &device) {
    static constexpr std::array Speakers = {"fl", "fr", "bl", "br", "c", "lfr"};
    const int outputs = int(device.outputs.size());
    QMOutputMap map = forOutputs(outputs);
    const QString key = "QMOutputMap" + typeOfDevice(device);
    const QVariantList entries = UserDefaults::standard().value(key).toList();
    for (const QVariant &value : entries) {
        const QVariantMap entry = value.toMap();
        const int channel = entry["channel"].toInt();
        const auto speaker = std::ranges::find(Speakers, entry["id"].toString());
        if (speaker == Speakers.end())
            continue;
        if (channel < 0 || channel >= outputs) {
            UserDefaults::standard().setValue(key, {});
            return forOutputs(outputs);
        }
        const auto index = int(speaker - Speakers.begin());
        map.channels[size_t(index)] = channel;
        map.layout = std::max(map.layout, index + 1);
    }
    return map;
}

static QString modelOf(const QString &type) { return type.section('\n', 0, 0); }

QString typeOfDevice(const AudioDevice &device) {
    if (device.model.isEmpty())
        return device.id;
    return QStringLiteral("QMType:%1:%2:%3\n%4")
        .arg(device.model, QString::number(device.inputs.size()), QString::number(device.outputs.size()),
             device.id);
}

std::optional<AudioDevice> deviceWithType(const QString &type) {
    const std::vector<AudioDevice> devices = Devices::shared().list();
    const bool hasModel = type.startsWith("QMType:");
    const QString id = hasModel ? type.section('\n', 1) : type;
    auto found = std::ranges::find(devices, id, &AudioDevice::id);
    if (found == devices.end() && hasModel)
        found = std::ranges::find(devices, modelOf(type),
                                  [](const AudioDevice &device) { return modelOf(typeOfDevice(device)); });
    return found == devices.end() ? std::nullopt : std::optional(*found);
}

platform::Result<std::unique_ptr<platform::AudioStream>> openOutput(platform::AudioStream::Turn turn) {
    Devices &devices = Devices::shared();
    const QVariantMap choice = UserDefaults::standard().value("QMOutputDevice").toMap();
    const QString type = choice["UID"].toString(), port = choice["source"].toString();
    if (type.isEmpty() || type == "defaultOutput")
        return devices.open({.output = platform::AudioRoute::Default}, std::move(turn));
    const auto device = deviceWithType(type);
    if (!device) // it may be plugged in again
        return devices.open({.output = type.section('\n', -1)}, std::move(turn));
    if (device->port != port && device->ports.contains(port))
        if (const auto set = devices.setPort(device->id, port); !set)
            return set.error();
    return devices.open({.output = device->id}, std::move(turn));
}
