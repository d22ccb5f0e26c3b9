/*
 * Translates between devices and their names in settings, and opens the output that the user
 * chose. A name from typeOfDevice has the model and the numbers of channels in its first line and
 * the id in the second, so deviceWithType can look for the very device first and then for a
 * similar one. openOutput joins the device and its stored wish to a route.
 */
#include "framework/playback/QMOutputDevice.h"

#include "framework/playback/QMDeviceWish.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

using platform::AudioDevice;
using platform::AudioRoute;
using platform::AudioStream;
using platform::Devices;
using platform::Result;
using platform::UserDefaults;

// Cuts off the id. The numbers of channels remain, so a device of the same model with other
// channels doesn't match.
static QString modelOf(const QString &type) { return type.section('\n', 0, 0); }

QString typeOfDevice(const AudioDevice &device) {
    // Without a model the id is the whole name, and no other device can stand in.
    if (device.model.isEmpty())
        return device.id;
    // Replaces all places in one call, so a "%1" within a model's name stays as it is.
    return QStringLiteral("QMType:%1:%2:%3\n%4")
        .arg(device.model, QString::number(device.inputs.size()), QString::number(device.outputs.size()),
             device.id);
}

std::optional<AudioDevice> deviceWithId(const QString &id) {
    const std::vector<AudioDevice> devices = Devices::shared().list();
    const auto found = std::ranges::find(devices, id, &AudioDevice::id);
    return found == devices.end() ? std::nullopt : std::optional(*found);
}

std::optional<AudioDevice> deviceWithType(const QString &type) {
    if (type == "defaultOutput")
        return deviceWithId(Devices::shared().defaultOutput());
    if (type == "defaultInput")
        return deviceWithId(Devices::shared().defaultInput());
    const bool hasModel = type.startsWith("QMType:");
    if (const auto device = deviceWithId(hasModel ? type.section('\n', 1) : type); device || !hasModel)
        return device;
    for (const AudioDevice &device : Devices::shared().list())
        if (modelOf(typeOfDevice(device)) == modelOf(type))
            return device;
    return {};
}

Result<std::unique_ptr<AudioStream>> openOutput(AudioStream::Turn turn, int64_t frames) {
    const QVariantMap choice = UserDefaults::standard().value("QMOutputDevice").toMap();
    const QString type = choice["UID"].toString(), port = choice["source"].toString();
    const bool isDefault = type.isEmpty() || type == "defaultOutput";
    // The last line is the id, also in a name without a model. It stays in the route if no device
    // is found.
    AudioRoute route = {.output = isDefault ? QString(AudioRoute::Default) : type.section('\n', -1)};
    if (const auto device = deviceWithType(isDefault ? "defaultOutput" : type)) {
        // This may be the id of a similar device. For the default, the route keeps naming the
        // default instead of the device that has this role now.
        if (!isDefault)
            route.output = device->id;
        const QMDeviceWish wish = QMDeviceWish::forDevice(*device, QMChannelMap::Output);
        route.rate = wish.rate;
        route.frames = wish.frames > 0 ? wish.frames : frames;
        // The port is switched only if it differs and the device has it. If that fails, nothing is
        // opened.
        if (!isDefault && device->port != port && device->ports.contains(port))
            if (const auto set = Devices::shared().setPort(device->id, port); !set)
                return set.error();
    }
    return Devices::shared().open(route, std::move(turn));
}

std::optional<QMChannelMap> mapOfOutput(const AudioStream &stream) {
    const auto device = deviceWithId(stream.current().output);
    return device ? std::optional(QMChannelMap::forDevice(*device, QMChannelMap::Output)) : std::nullopt;
}
