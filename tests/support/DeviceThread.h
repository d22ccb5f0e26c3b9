#pragma once

/// While this object exists, its thread must not allocate or free memory, or lock, like a device's thread. If
/// it does, the test program ends in the asan build, and shows the code that did it.
class DeviceThread {
public:
    static const bool IsWatched; ///< true if this build checks it

    DeviceThread();
    ~DeviceThread();
    DeviceThread(const DeviceThread &) = delete;
    DeviceThread &operator=(const DeviceThread &) = delete;

    /// Applies the same rules from now on to a thread that the test didn't create.
    static void begin();
};
