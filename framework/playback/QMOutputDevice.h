#pragma once

#include "framework/playback/QMChannelMap.h"

/// A notice: the user has changed the channel map of a device, or how it should run. Its details are the
/// direction (QMChannelMap::Direction).
inline constexpr const char *DeviceSettingsChanged = "QMChangeDeviceInfo";

/// The name of a device in settings: with its model, so that another one of the same model can take its
/// place.
QString typeOfDevice(const platform::AudioDevice &device);
std::optional<platform::AudioDevice> deviceWithId(const QString &id);
/// The device of that name, or else another of its model. "defaultOutput" and "defaultInput" are whichever
/// the system uses.
std::optional<platform::AudioDevice> deviceWithType(const QString &type);

/// Plays where the user wants to hear it ("QMOutputDevice"), in turns of so many frames if he has no wish for
/// them; 0: any.
platform::Result<std::unique_ptr<platform::AudioStream>> openOutput(platform::AudioStream::Turn turn,
                                                                    int64_t frames = 0);
/// The channel map of the device that a stream plays on; none while there is no device.
std::optional<QMChannelMap> mapOfOutput(const platform::AudioStream &stream);
