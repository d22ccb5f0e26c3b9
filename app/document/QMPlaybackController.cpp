#include "app/document/QMPlaybackController.h"

#include "framework/controls/QMSoundUnitManager.h"
#include "framework/playback/QMMixerPlayer.h"
#include "platform/desktop/Appearance.h"
#include "platform/system/Machine.h"
#include "platform/system/UserDefaults.h"

#include <QGuiApplication>
#include <QScreen>
#include <cmath>

using platform::Notice;
using platform::Notifications;
using platform::UserDefaults;

QMPlaybackController::QMPlaybackController() {
    _timer.setTimerType(Qt::PreciseTimer);
    _timer.callOnTimeout(this, &QMPlaybackController::follow);
    for (const char *key : {"QMRemainDisplay", "QMDisplayUnit", "QMDisplayFormat"})
        UserDefaults::standard().observe(this, key, &QMPlaybackController::displayChanged);
}

void QMPlaybackController::setPlayer(const std::shared_ptr<QMMixerPlayer> &player) {
    if (player == _player)
        return;
    if (_player) {
        _player->stop();
        Notifications::ignore(this, QMPlayer::Started, _player);
        Notifications::ignore(this, QMPlayer::Stopped, _player);
    }
    _player = player;
    if (!player)
        return;
    player->setVolume(_playerVolume);
    player->setSpeed(_playerSpeed);
    Notifications::observe(this, QMPlayer::Started, player, &QMPlaybackController::playerStarted);
    Notifications::observe(this, QMPlayer::Stopped, player, &QMPlaybackController::playerStopped);
}

bool QMPlaybackController::isPlaying() const { return _player && _player->isPlaying(); }

void QMPlaybackController::playerStarted(const Notice &) {
    const QScreen *screen = QGuiApplication::primaryScreen();
    _timer.start(int(1000 / (screen ? screen->refreshRate() : 60)));
    Q_EMIT playingChanged();
    if (_delegate)
        _delegate->startPlay();
}

void QMPlaybackController::playerStopped(const Notice &) {
    _timer.stop();
    const int64_t position = _player->position();
    moveTo(position >= _lastPos && !_doLoop ? _firstPos : position);
    Q_EMIT playingChanged();
    if (_delegate)
        _delegate->stopPlay();
}

void QMPlaybackController::follow() { moveTo(_player->position()); }

void QMPlaybackController::moveTo(int64_t position) {
    if (position == _playerPos)
        return;
    _playerPos = position;
    Q_EMIT playerPosChanged();
    Q_EMIT positionTextChanged();
}

void QMPlaybackController::setPlayerPos(int64_t position) {
    if (_player)
        _player->jumpTo(position);
    moveTo(position);
}

void QMPlaybackController::setLastPos(int64_t position) {
    _lastPos = position;
    Q_EMIT positionTextChanged();
}

void QMPlaybackController::setPlayerVolume(float volume) {
    _playerVolume = volume;
    if (_player)
        _player->setVolume(volume);
    Q_EMIT playerVolumeChanged();
}

void QMPlaybackController::setPlayerSpeed(float speed) {
    _playerSpeed = speed;
    if (_player)
        _player->setSpeed(speed);
    Q_EMIT playerSpeedChanged();
}

void QMPlaybackController::fastForward() { skip(0.6); }

void QMPlaybackController::fastRewind() {
    if (isPlaying())
        skip(-0.7);
    else
        setPlayerPos(0);
}

void QMPlaybackController::skip(double seconds) {
    const int64_t now = platform::microsecondsSinceBoot();
    if (!isPlaying() || now - _lastSkip < 40'000)
        return;
    _lastSkip = now;
    setPlayerPos(std::max<int64_t>(_player->position() + std::llround(seconds * _rate), 0));
}

QString QMPlaybackController::playName() const { return isPlaying() ? tr("Stop") : tr("Play"); }

QIcon QMPlaybackController::playImage() const {
    return platform::tintedIcon(isPlaying() ? ":/icons/stop.svg" : ":/icons/play.svg");
}

QString QMPlaybackController::positionText() const {
    const auto text = [this](int64_t frames) {
        return QMSoundUnitManager::stringForLength(frames, _rate, _beats);
    };
    if (!UserDefaults::standard().boolean("QMRemainDisplay"))
        return text(_playerPos);
    return QChar(0x2212) + text(std::max<int64_t>(_lastPos - _playerPos, 0));
}

void QMPlaybackController::toggleRemainDisplay() {
    UserDefaults &defaults = UserDefaults::standard();
    defaults.setValue("QMRemainDisplay", !defaults.boolean("QMRemainDisplay"));
}

void QMPlaybackController::displayChanged(const Notice &) { Q_EMIT positionTextChanged(); }

void QMPlaybackController::setRate(double rate) {
    _rate = rate;
    Q_EMIT positionTextChanged();
}

void QMPlaybackController::setBeats(float beats) {
    _beats = beats;
    Q_EMIT positionTextChanged();
}

#include "moc_QMPlaybackController.cpp"
