#pragma once

#include "platform/events/Notifications.h"

#include <QIcon>
#include <QObject>
#include <QTimer>

class QMMixerPlayer;

/// Is told when the play head begins to move, and when it has stopped.
class QMPlaybackDelegate {
public:
    virtual ~QMPlaybackDelegate() = default;
    virtual void startPlay() = 0;
    virtual void stopPlay() = 0;
};

/// The transport of a window: volume, speed and the position of the play head. It follows its player, no
/// matter who starts or stops that. Positions count frames of the player's timeline. Use it on the main
/// thread.
class QMPlaybackController : public QObject {
    Q_OBJECT
public:
    QMPlaybackController();

    void setDelegate(QMPlaybackDelegate *delegate) { _delegate = delegate; } ///< null removes the delegate

    const std::shared_ptr<QMMixerPlayer> &player() const { return _player; }
    /// Stops the previous player. The new one takes over its volume and speed.
    void setPlayer(const std::shared_ptr<QMMixerPlayer> &player);
    bool isPlaying() const;

    /// Returns the position that is heard, or from which the playback will start. At the end of the range,
    /// the play head returns to the first position.
    int64_t playerPos() const { return _playerPos; }
    void setPlayerPos(int64_t position); ///< also moves the player there

    // The range that the player plays:
    int64_t firstPos() const { return _firstPos; }
    void setFirstPos(int64_t position) { _firstPos = position; }
    int64_t lastPos() const { return _lastPos; }
    void setLastPos(int64_t position);
    bool doLoop() const { return _doLoop; }
    void setDoLoop(bool loops) { _doLoop = loops; }

    float playerVolume() const { return _playerVolume; } ///< a factor
    void setPlayerVolume(float volume);
    float playerSpeed() const { return _playerSpeed; } ///< in octaves
    void setPlayerSpeed(float speed);

    void setRate(double rate);  ///< of the timeline
    void setBeats(float beats); ///< per minute

    /// Skip during playback. Calls that follow each other too quickly are ignored. Without playback,
    /// rewinding leads to 0.
    void fastForward();
    void fastRewind();

    // For buttons and read-outs:
    QString playName() const; ///< the name for the action of the play button
    QIcon playImage() const;
    /// Returns the position of the play head in the user's unit or, if the user prefers that
    /// ("QMRemainDisplay"), the remaining time with a minus.
    QString positionText() const;
    void toggleRemainDisplay();

Q_SIGNALS:
    void playerPosChanged(); ///< at most as often as the screen is refreshed
    void positionTextChanged();
    void playerVolumeChanged();
    void playerSpeedChanged();
    void playingChanged(); ///< also means that playName and playImage have changed

private:
    void playerStarted(const platform::Notice &);
    void playerStopped(const platform::Notice &);
    void displayChanged(const platform::Notice &);
    void follow();
    void moveTo(int64_t position);
    void skip(double seconds);

    QMPlaybackDelegate *_delegate = nullptr;
    std::shared_ptr<QMMixerPlayer> _player;
    QTimer _timer;         ///< runs while the player plays
    int64_t _lastSkip = 0; ///< in microseconds since the machine was started
    int64_t _playerPos = 0;
    int64_t _firstPos = 0;
    int64_t _lastPos = 0;
    bool _doLoop = false;
    float _playerVolume = 1;
    float _playerSpeed = 0;
    double _rate = 44100;
    float _beats = 0;
};
