#pragma once

#include "framework/playback/QMChannelMap.h"

/// The user's settings for a device. The device may run differently for the sake of other programs.
struct QMDeviceWish {
    double rate = 0;    ///< 0 for the device's own choice
    int64_t frames = 0; ///< the length of a turn; 0 for the device's own choice

    static QMDeviceWish forDevice(const platform::AudioDevice &device, QMChannelMap::Direction direction);
    void store(const platform::AudioDevice &device, QMChannelMap::Direction direction) const;

    bool operator==(const QMDeviceWish &) const = default;
};
