#pragma once

#include "framework/inputs/QMDeviceDescription.h"
#include "framework/playback/QMPlaybackListener.h"
#include "framework/playback/QMStreamer.h"
#include "platform/audio/Devices.h"

#include <atomic>

/// The sound that a document plays, as a stream and as an input for recording and analysis. Each document has
/// one. While the document isn't playing, delegates get silence in real time.
///
/// A player pushes its sound from its own thread. Call all other functions on the main thread.
class QMLocalStreamer : public QMStreamer, public QMPlaybackListener {
public:
    static constexpr const char *ListChanged = "QMLocalStreamer-ChangeList"; ///< a notice without an object

    explicit QMLocalStreamer(const QString &name);

    const QMDeviceDescription &device() const { return _device; }
    void setName(const QString &name);
    double playbackRate() const { return _rate; }

    /// Registered streamers are listed among the inputs that users can choose.
    static void setRegistered(const std::shared_ptr<QMLocalStreamer> &streamer, bool registered);
    static std::vector<QMDeviceDescription> allStreamerDevices();
    /// Returns the registered streamer of a description, even if its name has changed since, or null if it is
    /// gone.
    static std::shared_ptr<QMLocalStreamer> streamerForDevice(const QMDeviceDescription &device);

    void addDelegate(QMStreamerDelegate *delegate) override;
    void removeDelegate(QMStreamerDelegate *delegate) override;
    /// Pushes silence up to the present time. Delegates have to call this often.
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
    std::mutex _mutex; ///< guards the following members, also while a delegate is called
    int _delegates = 0;
    bool _isPushing = false;
    platform::AudioTime _end; ///< the time up to which sound has been pushed
};
