#pragma once

#include "framework/playback/QMPlayer.h"
#include "framework/playback/QMSoundMixer.h"
#include "platform/events/Notifications.h"
#include "platform/events/Threads.h"

#include <QTimer>

/// The base of players: it opens the device that the user has chosen ("QMOutputDevice"), and starts, pauses
/// and stops playing. If the device changes or disappears, the player continues. Main thread only.
class QMOutputPlayer : public QObject, public QMPlayer, public std::enable_shared_from_this<QMOutputPlayer> {
public:
    static constexpr const char *PauseChanged = "QMPauseStatus"; ///< a notice that this class posts

    ~QMOutputPlayer() override;

    bool start() override;
    /// Fades out, which takes until the next turn of the device.
    void stop() override;
    bool isPlaying() const override { return _mixer != nullptr; }

    void setPause(bool pause);
    bool isPaused() const { return _isPaused; }

    /// Returns true when as much as possible has been read ahead.
    bool isFilled() const;

protected:
    QMOutputPlayer();

    /// Creates the reel to play next. Numbers begin with 1.
    virtual std::shared_ptr<QMReel> makeReel(int number) = 0;
    virtual double rate() const = 0; ///< returns the rate of the reels
    virtual void prepare(QMSoundMixer &) {}
    virtual void hasStopped() {}

    /// Changes to a new reel while playing.
    void change();
    QMSoundMixer *mixer() const { return _mixer.get(); }
    const std::shared_ptr<QMReel> &reel() const { return _reel; }
    // Returns the state at a time close to now, while playing:
    using AudioTime = platform::AudioTime;
    QMSoundMixer::Heard heard(AudioTime time = platform::Devices::shared().now()) const;
    /// Returns the frames heard of the current reel. It is negative while the previous reel is still heard
    /// and this one continues it.
    int64_t framesHeard(AudioTime time = platform::Devices::shared().now()) const;

private:
    bool openDevice();
    void closeDevice();
    void followSettings(const platform::Notice &);
    void followDeviceSettings(const platform::Notice &notice);
    void followDevice();
    void stopAtEnd();

    std::shared_ptr<QMSoundMixer> _mixer; ///< null while stopped
    std::shared_ptr<QMReel> _reel;
    int _reels = 0;
    bool _isPaused = false;
    platform::SerialQueue _loading;
    QTimer _timer; ///< checks whether the end is reached
    std::unique_ptr<platform::AudioStream> _stream;
};
