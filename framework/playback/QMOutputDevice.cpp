#include "framework/playback/QMOutputDevice.h"

#include "platform/system/UserDefaults.h"

#include <algorithm>

using platform::AudioDevice;
using platform::Devices;
using platform::UserDefaults;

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
