/*
 * Saves the rate and the length of turns that the user wants for a device, separately for input
 * and output, and reads them back within limits. The notice goes out after saving, so an observer
 * that reads the wish at once gets the new one.
 */
#include "framework/playback/QMDeviceWish.h"

#include "framework/playback/QMOutputDevice.h"
#include "platform/system/UserDefaults.h"

using platform::AudioDevice;
using platform::UserDefaults;

static QString wishKeyFor(const AudioDevice &device, QMChannelMap::Direction direction) {
    return (direction == QMChannelMap::Input ? "QMInputWish" : "QMOutputWish") + typeOfDevice(device);
}

QMDeviceWish QMDeviceWish::forDevice(const AudioDevice &device, QMChannelMap::Direction direction) {
    const QVariantMap wish = UserDefaults::standard().value(wishKeyFor(device, direction)).toMap();
    // Missing or negative numbers become 0, the device's own choice; a length above MostFrames is
    // cut to it.
    return {std::max(0.0, wish["rate"].toDouble()),
            std::clamp<int64_t>(wish["bufferSize"].toLongLong(), 0, platform::AudioTurn::MostFrames)};
}

void QMDeviceWish::store(const AudioDevice &device, QMChannelMap::Direction direction) const {
    UserDefaults::standard().setValue(wishKeyFor(device, direction),
                                      QVariantMap{{"rate", rate}, {"bufferSize", qint64(frames)}});
    platform::Notifications::post(DeviceSettingsChanged, nullptr, direction);
}
