#pragma once

#include "framework/playback/QMChannelMap.h"

/// How the user wants a device to run. It may keep to something else, for other programs' sake.
struct QMDeviceWish {
    double rate = 0;    ///< 0: whichever it likes
    int64_t frames = 0; ///< of a turn; the same

    static QMDeviceWish forDevice(const platform::AudioDevice &device, QMChannelMap::Direction direction);
    void store(const platform::AudioDevice &device, QMChannelMap::Direction direction) const;

    bool operator==(const QMDeviceWish &) const = default;
};
