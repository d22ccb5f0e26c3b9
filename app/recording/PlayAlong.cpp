#include "app/recording/PlayAlong.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/recording/QMSoundRecorder.h"
#include "framework/playback/QMMixerPlayer.h"

PlayAlong::PlayAlong(QMSoundDocument &document, int64_t begin) :
    _document(std::static_pointer_cast<QMSoundDocument>(document.shared_from_this())),
    _player(std::make_shared<QMMixerPlayer>()),
    _end(document.length()),
    _from(begin),
    _places(begin) {
    QMPlaybackController &transport = document.playback().controller();
    transport.setPlayer(_player);
    _usualRange = {transport.firstPos(), transport.lastPos()};
    transport.setFirstPos(_end); // the play head stops here at the end
    transport.setLastPos(_end);
    _player->setSpeed(0);
    _player->setTracks(document.tracks(), document.rate());
    _player->setRange({begin, _end}, false);
    _player->jumpTo(begin);
}

void PlayAlong::start() {
    if (_from < _end)
        _player->start();
}

void PlayAlong::pause() {
    _from = _player->position();
    _player->stop();
    _player->jumpTo(_from);
    _pauses++;
}

void PlayAlong::stop() {
    _player->stop();
    const auto document = std::exchange(_document, {}).lock();
    if (!document)
        return;
    QMPlaybackController &transport = document->playback().controller();
    transport.setPlayer(document->playback().player());
    transport.setFirstPos(_usualRange.first);
    transport.setLastPos(_usualRange.second);
}

/// Notes which positions sound at the same time. Both are whole frames, so the average of several moments is
/// more exact.
void PlayAlong::compareWith(const QMSoundRecorder &recorder) {
    constexpr int Times = 16;
    if (!_player->isPlaying() || recorder.isPaused() || int(recorder.take()->joints().size()) != _pauses)
        return;
    const platform::AudioTime now = platform::Devices::shared().now();
    const std::chrono::nanoseconds step(1310); // less than a frame at any rate
    // Nullopt once the take has ended, which happens on the recorder's thread.
    const auto latest = recorder.locationAt(now);
    if (!latest)
        return;
    double sum = 0;
    for (int i = 0; i < Times; i++) {
        const auto frame = recorder.locationAt(now - i * step);
        const int64_t place = _player->position(now - i * step);
        if (!frame || place <= _from || place >= _end)
            return;
        sum += double(place - *frame);
    }
    _places.note(_pauses, *latest, sum / Times);
}
