#pragma once

#include "platform/audio/Devices.h"

#include <optional>

/// The name of a device in settings: with its model, so that another one of the same model can take its
/// place.
QString typeOfDevice(const platform::AudioDevice &device);
/// The device of that name, or else another of its model.
std::optional<platform::AudioDevice> deviceWithType(const QString &type);

/// Plays where the user wants to hear it ("QMOutputDevice").
platform::Result<std::unique_ptr<platform::AudioStream>> openOutput(platform::AudioStream::Turn turn);
