#pragma once

#include "platform/audio/Devices.h"

#include <array>
#include <optional>

/// Which channel of a device each speaker is.
struct QMOutputMap {
    int outputs = 0; ///< of the device that it is for
    /// Front left and right, back left and right, centre, low frequency.
    std::array<int, 6> channels = {0, 1, 2, 3, 4, 5};
    int layout = 0; ///< how many of them there are

    /// The speakers in their order. The user wants nothing else.
    static QMOutputMap forOutputs(int outputs);
    /// What the user has chosen for the device. A choice that it has no channels for is forgotten.
    static QMOutputMap forDevice(const platform::AudioDevice &device);
};

/// The name of a device in settings: with its model, so that another one of the same model can take its
/// place.
QString typeOfDevice(const platform::AudioDevice &device);
/// The device of that name, or else another of its model.
std::optional<platform::AudioDevice> deviceWithType(const QString &type);

/// Plays where the user wants to hear it ("QMOutputDevice").
platform::Result<std::unique_ptr<platform::AudioStream>> openOutput(platform::AudioStream::Turn turn);
