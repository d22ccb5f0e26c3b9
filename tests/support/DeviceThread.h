#pragma once

/// While one lives, its thread must not allocate, free or lock, as a device's thread must not. In the asan
/// build the test program ends there otherwise, and shows who did it.
class DeviceThread {
public:
    static const bool IsWatched; ///< in this build

    DeviceThread();
    ~DeviceThread();
    DeviceThread(const DeviceThread &) = delete;
    DeviceThread &operator=(const DeviceThread &) = delete;

    /// The same from now on, for a thread that isn't the test's own.
    static void begin();
};
