#pragma once

#include "platform/audio/Devices.h"

#include <atomic>
#include <map>
#include <mutex>

/// Sound devices in the hands of a test, in place of Devices::shared() while they live. Their time passes
/// only when the test says so, as fast as the machine can. A DeviceThread watches over the turns. In the
/// beginning there are an output, "speaker", and an input, "microphone", both stereo and at 48 kHz, which are
/// the default ones.
class FakeDevices : public platform::Devices {
public:
    FakeDevices();
    ~FakeDevices() override;

    /// Each of these tells that the devices have changed.
    void plugIn(const platform::AudioDevice &device);
    void unplug(const QString &id);
    void setRate(const QString &id, double rate);
    void makeDefault(const QString &id);
    void setPrograms(const std::vector<platform::AudioProgram> &programs);

    /// A device's clock: 1.0001 lets it drift by a hundredth of a percent.
    void setSpeed(const QString &id, double speed);
    /// What a microphone hears in its n-th frame since it was plugged in.
    void setSound(const QString &id, std::function<float(int channel, int64_t frame)> sound);

    /// Time passes without turns, as on a machine that is too busy.
    void stall(double seconds);
    /// How many streams use a device.
    int users(const QString &id) const;
    /// What the last of them wishes for; devices here keep to their own rate.
    double wishedRate(const QString &id) const;

    /// Lets time pass. Each device has its turns in it, of 512 frames.
    void run(double seconds);
    /// Lets time pass on another thread while this one does something that waits for a device.
    void runWhile(const std::function<void()> &work);

    /// What an output has played so far, a channel. The test may clear it.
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
        int number;         ///< tells it from what was plugged in before
        int64_t frames = 0; ///< since then
        double speed = 1;
        std::function<float(int, int64_t)> sound = [](int, int64_t) { return 0.0f; };
        platform::AudioTime next; ///< turn
        std::vector<std::vector<float>> played;
    };

    /// None: there is no such device.
    Device *find(const QString &id, const QString &defaultId);
    void change(const std::function<void()> &change);
    bool runNextTurn(platform::AudioTime end);

    mutable std::mutex _mutex; ///< guards all but the time
    std::map<QString, Device> _devices;
    QString _defaultOutput = "speaker";
    QString _defaultInput = "microphone";
    std::vector<platform::AudioProgram> _programs;
    std::vector<Stream *> _streams;
    int _plugged = 0; ///< devices, so far
    std::atomic<platform::AudioTime> _now = platform::AudioTime(std::chrono::hours(1));
    platform::Devices *const _usual;
};
