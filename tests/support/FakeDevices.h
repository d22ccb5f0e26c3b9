#pragma once

#include "platform/audio/Devices.h"

#include <atomic>
#include <map>
#include <mutex>

/// Sound devices that a test controls. While this object exists, it replaces Devices::shared(). Its time
/// passes only in run(), as fast as the machine can. A DeviceThread checks the turns. At first there are an
/// output, "speaker", and an input, "microphone", both stereo and at 48 kHz, which are the default devices.
class FakeDevices : public platform::Devices {
public:
    FakeDevices();
    ~FakeDevices() override;

    /// Each of these announces that the devices have changed.
    void plugIn(const platform::AudioDevice &device);
    void unplug(const QString &id);
    void setRate(const QString &id, double rate);
    void makeDefault(const QString &id);
    void setPrograms(const std::vector<platform::AudioProgram> &programs);

    /// Sets the speed of a device's clock: 1.0001 makes it drift by a hundredth of a percent.
    void setSpeed(const QString &id, double speed);
    /// Sets the sound that a microphone records. Frames count from the moment when it was plugged in.
    void setSound(const QString &id, std::function<float(int channel, int64_t frame)> sound);

    /// Lets time pass without turns, as on a machine that is too busy.
    void stall(double seconds);
    /// Returns how many streams use a device.
    int users(const QString &id) const;
    /// Returns the rate that the last of these streams has asked for. These devices always keep their own
    /// rate.
    double wishedRate(const QString &id) const;

    /// Lets time pass. Each device has turns of 512 frames. Doesn't wait for a player to read ahead: run() in
    /// Playing.h does.
    void run(double seconds);
    /// Lets time pass on another thread while this one runs a function that waits for a device.
    void runWhile(const std::function<void()> &work);

    /// Returns the samples that an output has played so far on a channel. The test may clear the list.
    std::vector<float> &played(const QString &id, int channel);

    std::vector<platform::AudioDevice> list() const override;
    QString defaultOutput() const override;
    QString defaultInput() const override;
    std::vector<platform::AudioProgram> programs() const override;
    platform::Result<std::unique_ptr<platform::AudioStream>> open(const platform::AudioRoute &route,
                                                                  platform::AudioStream::Turn turn) override;
    platform::Result<> setVolumes(const QString &id, const std::vector<float> &volumes) override;
    platform::Result<> setPort(const QString &id, const QString &port) override;
    platform::AudioTime now() const override { return _now; }

private:
    class Stream;
    struct Device {
        platform::AudioDevice description;
        int number;         ///< distinguishes it from devices that were plugged in earlier
        int64_t frames = 0; ///< since it was plugged in
        double speed = 1;
        std::function<float(int, int64_t)> sound = [](int, int64_t) { return 0.0f; };
        platform::AudioTime next; ///< the time of the next turn
        std::vector<std::vector<float>> played;
    };

    /// Returns null if there is no such device.
    Device *find(const QString &id, const QString &defaultId);
    void change(const std::function<void()> &change);
    bool runNextTurn(platform::AudioTime end);

    mutable std::mutex _mutex; ///< guards all members except for the time
    std::map<QString, Device> _devices;
    QString _defaultOutput = "speaker";
    QString _defaultInput = "microphone";
    std::vector<platform::AudioProgram> _programs;
    std::vector<Stream *> _streams;
    int _plugged = 0; ///< the number of devices plugged in so far
    std::atomic<platform::AudioTime> _now = platform::AudioTime(std::chrono::hours(1));
    platform::Devices *const _usual;
};
