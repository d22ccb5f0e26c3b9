#pragma once

#include "platform/events/Notifications.h"

#include <QIcon>
#include <QObject>
#include <QTimer>

class QMMixerPlayer;

/// Hears when the play head begins to run, and when it has come to rest.
class QMPlaybackDelegate {
public:
    virtual ~QMPlaybackDelegate() = default;
    virtual void startPlay() = 0;
    virtual void stopPlay() = 0;
};

/// The transport of a window: what plays, how loud and how fast, and where the play head is. It follows its
/// player, whoever starts or stops it. Positions count frames of the player's timeline. The main thread's.
class QMPlaybackController : public QObject {
    Q_OBJECT
public:
    QMPlaybackController();

    void setDelegate(QMPlaybackDelegate *delegate) { _delegate = delegate; } ///< null: nobody

    const std::shared_ptr<QMMixerPlayer> &player() const { return _player; }
    /// Stops the previous one. The new one takes over volume and speed.
    void setPlayer(const std::shared_ptr<QMMixerPlayer> &player);
    bool isPlaying() const;

    /// What one hears, or what will be heard next. From the end of the range the play head returns to the
    /// first position.
    int64_t playerPos() const { return _playerPos; }
    void setPlayerPos(int64_t position); ///< the player jumps there

    // What the player was told to play.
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
    void setBeats(float beats); ///< a minute

    /// Skip while it plays, as often as they are called within reason. Rewinding a stopped one leads to 0.
    void fastForward();
    void fastRewind();

    // For buttons and read-outs.
    QString playName() const; ///< what a click on the play button does
    QIcon playImage() const;
    /// The play head's position in the user's unit, or with a minus what remains from there, as the user
    /// wants ("QMRemainDisplay").
    QString positionText() const;
    void toggleRemainDisplay();

Q_SIGNALS:
    void playerPosChanged(); ///< no more often than the screen shows it
    void positionTextChanged();
    void playerVolumeChanged();
    void playerSpeedChanged();
    void playingChanged(); ///< and with it playName and playImage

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
    int64_t _lastSkip = 0; ///< microseconds since the machine was started
    int64_t _playerPos = 0;
    int64_t _firstPos = 0;
    int64_t _lastPos = 0;
    bool _doLoop = false;
    float _playerVolume = 1;
    float _playerSpeed = 0;
    double _rate = 44100;
    float _beats = 0;
};
