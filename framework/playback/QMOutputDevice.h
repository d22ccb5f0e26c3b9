#pragma once

#include "framework/playback/QMChannelMap.h"

/// A notice that the user has changed the channel map of a device, or its rate or length of turns. Its
/// details are the direction (QMChannelMap::Direction).
inline constexpr const char *DeviceSettingsChanged = "QMChangeDeviceInfo";

/// Returns the name of a device in settings. It includes the model, so that another device of the same model
/// can replace it.
QString typeOfDevice(const platform::AudioDevice &device);
std::optional<platform::AudioDevice> deviceWithId(const QString &id);
/// Returns the device with that name, or another one of the same model. "defaultOutput" and "defaultInput"
/// mean the system's default devices.
std::optional<platform::AudioDevice> deviceWithType(const QString &type);

/// Opens the output that the user has chosen ("QMOutputDevice"). Frames is the length of the turns if the
/// user hasn't set one for the device, and 0 for any length.
platform::Result<std::unique_ptr<platform::AudioStream>> openOutput(platform::AudioStream::Turn turn,
                                                                    int64_t frames = 0);
/// Returns the channel map of the device on which a stream plays, or no value while there is no device.
std::optional<QMChannelMap> mapOfOutput(const platform::AudioStream &stream);
