#pragma once

#include "framework/playback/QMPlayer.h"
#include "framework/playback/QMSoundMixer.h"
#include "platform/events/Notifications.h"
#include "platform/events/Threads.h"

#include <QTimer>

/// What players have in common: the device that the user wants ("QMOutputDevice"), and that they begin, pause
/// and end on it. A change of the device, or its loss, doesn't stop them. The main thread's.
class QMOutputPlayer : public QObject, public QMPlayer, public std::enable_shared_from_this<QMOutputPlayer> {
public:
    static constexpr const char *PauseChanged = "QMPauseStatus"; ///< a notice that it posts

    ~QMOutputPlayer() override;

    bool start() override;
    /// Fades out, which takes until the next turn of the device.
    void stop() override;
    bool isPlaying() const override { return _mixer != nullptr; }

    void setPause(bool pause);
    bool isPaused() const { return _isPaused; }

    /// All is read ahead that can be.
    bool isFilled() const;

protected:
    QMOutputPlayer();

    /// What is played from now on. Its numbers begin with 1.
    virtual std::shared_ptr<QMReel> makeReel(int number) = 0;
    virtual double rate() const = 0; ///< of the reels
    virtual void prepare(QMSoundMixer &) {}
    virtual void hasStopped() {}

    /// While it plays: goes over to a new reel.
    void change();
    QMSoundMixer *mixer() const { return _mixer.get(); }
    const std::shared_ptr<QMReel> &reel() const { return _reel; }
    // While it plays, at a time close to now:
    using AudioTime = platform::AudioTime;
    QMSoundMixer::Heard heard(AudioTime time = platform::Devices::shared().now()) const;
    /// Of the reel. Below 0: the last one is still heard, and this one goes on for it.
    int64_t framesHeard(AudioTime time = platform::Devices::shared().now()) const;

private:
    bool openDevice();
    void closeDevice();
    void followSettings(const platform::Notice &);
    void followDeviceSettings(const platform::Notice &notice);
    void followDevice();
    void stopAtEnd();

    std::shared_ptr<QMSoundMixer> _mixer; ///< none while stopped
    std::shared_ptr<QMReel> _reel;
    int _reels = 0;
    bool _isPaused = false;
    platform::SerialQueue _loading;
    QTimer _timer; ///< to see the end
    std::unique_ptr<platform::AudioStream> _stream;
};
