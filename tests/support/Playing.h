#pragma once

#include "framework/playback/QMOutputPlayer.h"
#include "tests/support/FakeDevices.h"

#include <thread>

/// Lets a player play. The main thread does nothing meanwhile. Time passes no faster than the disk is read.
inline void run(FakeDevices &devices, const QMOutputPlayer &player, double seconds) {
    for (double done = 0; done < seconds; done += 0.1) {
        while (!player.isFilled())
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        devices.run(std::min(0.1, seconds - done));
    }
}
