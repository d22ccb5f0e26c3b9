#pragma once

#include "framework/inputs/QMDeviceDescription.h"
#include "framework/playback/QMPlaybackListener.h"
#include "framework/playback/QMStreamer.h"
#include "platform/audio/Devices.h"

#include <atomic>

/// What the editor itself plays, as a stream, and as an input that one can record and look at: each document
/// has one. While it doesn't play, those who listen get silence as fast as time passes.
///
/// A player pushes its sound from its own thread. All else is the main thread's.
class QMLocalStreamer : public QMStreamer, public QMPlaybackListener {
public:
    static constexpr const char *ListChanged = "QMLocalStreamer-ChangeList"; ///< a notice without an object

    explicit QMLocalStreamer(const QString &name);

    const QMDeviceDescription &device() const { return _device; }
    void setName(const QString &name);
    double playbackRate() const { return _rate; }

    /// Registered ones are among the inputs that users can choose.
    static void setRegistered(const std::shared_ptr<QMLocalStreamer> &streamer, bool registered);
    static std::vector<QMDeviceDescription> allStreamerDevices();
    /// The registered one with that description, whatever its name was then. Null: it is gone.
    static std::shared_ptr<QMLocalStreamer> streamerForDevice(const QMDeviceDescription &device);

    void addDelegate(QMStreamerDelegate *delegate) override;
    void removeDelegate(QMStreamerDelegate *delegate) override;
    /// Pushes the silence that is due. Who listens calls it often.
    void keepTime();

    void setPlaybackRate(double rate) override;
    void startPushing() override;
    void pushData(const platform::AudioBuffers &buffers, int64_t frames) override;
    void stopPushing() override;

private:
    void pushSilence();
    void push(const platform::AudioBuffers &buffers, int64_t frames);

    QMDeviceDescription _device;
    std::atomic<double> _rate = 48000;
    std::mutex _mutex; ///< guards what follows, also while a delegate hears something
    int _delegates = 0;
    bool _isPushing = false;
    platform::AudioTime _end; ///< up to then it has been pushed
};
