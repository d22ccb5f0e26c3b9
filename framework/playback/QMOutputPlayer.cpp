/*
 * Runs a mixer on the output device between start() and stop(). The device hands its turns to the
 * mixer, a serial queue passes it new reels, and a timer compares what is heard with the newest
 * reel to find the end. The mixer outlives the stream, so the device can be closed and opened
 * again while the reel goes on. Reels are numbered by _reels: a state with another number belongs
 * to an earlier reel.
 */
#include "framework/playback/QMOutputPlayer.h"

#include "framework/playback/QMOutputDevice.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/system/UserDefaults.h"

#include <QElapsedTimer>
#include <cmath>
#include <thread>

using namespace std::chrono_literals;
using platform::Devices;
using platform::Notifications;

QMOutputPlayer::QMOutputPlayer() {
    platform::UserDefaults::standard().observe(this, "QMOutputDevice", &QMOutputPlayer::followSettings);
    Notifications::observe(this, DeviceSettingsChanged, nullptr, &QMOutputPlayer::followDeviceSettings);
    _timer.setInterval(50ms);
    _timer.callOnTimeout(this, &QMOutputPlayer::stopAtEnd);
}

QMOutputPlayer::~QMOutputPlayer() = default;

bool QMOutputPlayer::start() {
    if (_mixer)
        return true;
    _mixer = std::make_shared<QMSoundMixer>(rate());
    _reels = 0;
    _isPaused = false;
    // Must come before the device opens, since its first turn may arrive at once and needs the
    // volume and speed.
    prepare(*_mixer);
    if (!openDevice()) {
        _mixer.reset();
        return false;
    }
    change();
    _timer.start();
    Notifications::post(Started, shared_from_this());
    return true;
}

void QMOutputPlayer::change() {
    _reel = makeReel(++_reels);
    // The task may run after stop(), so it shares the mixer. It holds the reel weakly, so that one
    // replaced meanwhile can be freed and is skipped.
    _loading.async([mixer = _mixer, reel = std::weak_ptr(_reel)] {
        if (const auto wanted = reel.lock()) // null if the player has jumped again or ended since
            mixer->play(wanted);
    });
}

void QMOutputPlayer::stop() {
    if (!_mixer)
        return;
    // The order matters: closeDevice fades the mixer out, and hasStopped may ask for the last
    // position, for which it needs mixer and reel.
    closeDevice();
    _timer.stop();
    hasStopped();
    _mixer.reset();
    _reel.reset();
    Notifications::post(Stopped, shared_from_this());
}

void QMOutputPlayer::setPause(bool pause) {
    if (!_mixer || pause == _isPaused)
        return;
    _isPaused = pause;
    _mixer->setOn(!pause);
    Notifications::post(PauseChanged, shared_from_this());
}

bool QMOutputPlayer::isFilled() const { return _mixer && _mixer->newest() == _reels && _reel->isFilled(); }

/// Sound that the device got before it was closed counts as heard.
QMSoundMixer::Heard QMOutputPlayer::heard(AudioTime time) const {
    return _mixer->heard(_stream ? time : AudioTime::max());
}

int64_t QMOutputPlayer::framesHeard(AudioTime time) const {
    const QMSoundMixer::Heard heard = this->heard(time);
    const auto goesOnAfter = _reel->goesOnAfter();
    if (heard.reel == _reels)
        return goesOnAfter ? std::llround(heard.frames) : std::max<int64_t>(std::llround(heard.frames), 0);
    // If the new reel goes on after 48,000 frames and 47,000 have been heard in total, the result
    // is -1000: its beginning is 1000 frames away.
    return goesOnAfter ? std::llround(heard.total) - *goesOnAfter : 0;
}

bool QMOutputPlayer::openDevice() {
    // A plain pointer suffices, because the stream is closed before the mixer is released. The
    // destructor keeps to this too: _stream is declared last and so is destroyed first.
    auto stream = openOutput([mixer = _mixer.get()](const platform::AudioTurn &turn) { mixer->take(turn); });
    if (!stream) {
        QMErrorPresenter::presentError(stream.error());
        return false;
    }
    _stream = std::move(*stream);
    connect(&Devices::shared(), &Devices::changed, this, &QMOutputPlayer::followDevice);
    followDevice();
    return true;
}

/// Keeps the mixer, which has faded out.
void QMOutputPlayer::closeDevice() {
    if (!_stream)
        return;
    disconnect(&Devices::shared(), nullptr, this, nullptr);
    _mixer->setOn(false);
    QElapsedTimer time;
    time.start();
    // Blocks the thread for about 400 ms at most. Without a device no turn would come to complete
    // the fade, so it doesn't wait then.
    while (!_mixer->hasFadedOut() && !_stream->current().output.isEmpty() && time.elapsed() < 400)
        std::this_thread::sleep_for(1ms);
    _stream.reset();
}

void QMOutputPlayer::followSettings(const platform::Notice &) {
    if (!_mixer)
        return;
    closeDevice();
    // closeDevice has switched the mixer off, so it is switched on again here, unless the user has
    // paused.
    _mixer->setOn(!_isPaused);
    if (!openDevice())
        stop();
}

void QMOutputPlayer::followDeviceSettings(const platform::Notice &notice) {
    if (notice.details.toInt() == QMChannelMap::Output)
        followSettings(notice);
}

/// The device may have changed.
void QMOutputPlayer::followDevice() {
    // While there is no device, the mixer keeps its last map.
    if (const auto map = mapOfOutput(*_stream))
        _mixer->setOutputMap(*map);
}

void QMOutputPlayer::stopAtEnd() {
    const QMSoundMixer::Heard heard = this->heard();
    // The end of an earlier reel doesn't count while a newer one is on its way.
    if (heard.reel != _reels || !heard.ended)
        return;
    // Has to be read before stop() releases the reel; it is shown once the player has stopped.
    const auto error = _reel->error();
    stop();
    if (error)
        QMErrorPresenter::presentError(*error);
}
