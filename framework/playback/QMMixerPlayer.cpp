/*
 * Plays tracks through the mixer of the base class as a series of reels. To change place, range or
 * kind of effects while playing, it sets _position and _goesOnAfter and calls change(), which
 * comes back to makeReel, where both are read. Changes of volume or panning keep the reel and give
 * it new voices. While stopped, _position is the place to begin; while playing, position() derives
 * the place from the frames heard.
 */
#include "framework/playback/QMMixerPlayer.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMTracksSource.h"
#include "framework/services/QMUndoableMutableDictionary.h"

#include <cmath>

QMMixerPlayer::QMMixerPlayer() {
    for (const char *key : {"volume", "mute", "type"})
        QMUndoableMutableDictionary::observe(this, key, nullptr, &QMMixerPlayer::adjustVoices);
    for (const char *notice : {QMVolumeList::Changed, QMTrack::EnvelopesChanged})
        platform::Notifications::observe(this, notice, nullptr, &QMMixerPlayer::adjustVoices);
    platform::Notifications::observe(this, QMTrack::EffectsChanged, nullptr, &QMMixerPlayer::followEffects);
}

void QMMixerPlayer::setTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks, double rate) {
    // Stops before the tracks and the rate change, so that hasStopped still works out the position
    // with the old reel.
    stop();
    _tracks = tracks;
    _rate = rate;
}

void QMMixerPlayer::setRange(const QMSoundSelection &range, bool loops) {
    _range = range;
    _loops = loops;
    if (isPlaying())
        goOn();
}

/// Continues at the next frame with a new reel.
void QMMixerPlayer::goOn() {
    // The latest time stands for all the sound that the device has taken, even if it isn't audible
    // yet; the new reel has to follow behind that. If the current reel hasn't been reached, none
    // of its frames count: its successor begins at the same place and takes over its goesOnAfter.
    const QMSoundMixer::Heard taken = heard(AudioTime::max());
    const bool isThere = taken.reel == reel()->number();
    _position = reel()->range().positionAfter(isThere ? std::llround(taken.frames) : 0);
    _goesOnAfter = isThere ? std::llround(taken.total) : reel()->goesOnAfter();
    change();
}

bool QMMixerPlayer::start() { return !_tracks.empty() && QMOutputPlayer::start(); }

void QMMixerPlayer::jumpTo(int64_t position) {
    _position = position;
    // Without this value the new reel is a jump, not a continuation: framesHeard returns 0 until
    // it is heard, so position() shows the target at once.
    _goesOnAfter.reset();
    if (isPlaying())
        change();
}

int64_t QMMixerPlayer::position(AudioTime time) const {
    if (!isPlaying())
        return _position;
    const QMPlayRange &range = reel()->range();
    // The frames are negative while a continuing reel waits for its turn, which could lead to a
    // place before the range.
    return std::max(range.positionAfter(framesHeard(time)), range.start);
}

void QMMixerPlayer::hasStopped() {
    // Relies on stop() calling this while mixer and reel still exist; otherwise position() would
    // just return the old _position.
    _position = position();
    _goesOnAfter.reset();
    _source.reset();
}

void QMMixerPlayer::prepare(QMSoundMixer &mixer) {
    mixer.setVolume(_volume);
    mixer.setSpeed(std::exp2(double(_speed)));
    if (!_listener)
        return;
    const auto sound = std::make_shared<QMPlayedSound>();
    mixer.setPlayedSound(sound);
    // The task holds both pointers, so the listener lives until the delivery ends, even if
    // setListener replaces it meanwhile.
    _listening.async([sound, listener = _listener] { sound->deliverTo(*listener); });
}

void QMMixerPlayer::setVolume(float volume) {
    _volume = volume;
    if (isPlaying())
        mixer()->setVolume(volume);
}

void QMMixerPlayer::setSpeed(float octaves) {
    _speed = octaves;
    // One octave up doubles the speed, one down halves it, and 0 leaves it at 1.
    if (isPlaying())
        mixer()->setSpeed(std::exp2(double(octaves)));
}

float QMMixerPlayer::leftLevel() const { return isPlaying() ? std::pow(heard().left, 0.25F) : 0; }

float QMMixerPlayer::rightLevel() const { return isPlaying() ? std::pow(heard().right, 0.25F) : 0; }

std::shared_ptr<QMReel> QMMixerPlayer::makeReel(int number) {
    QMPlayRange range = {_range.start(), _range.end(), _position, _loops};
    // The end is exclusive. With a range from 0 to 1000 and position 1200, a first reel begins at
    // 0, as does a looping one; a later reel without loop begins at 1000 and so has nothing left
    // to play. In each case the link to the previous sound is dropped.
    if (_position < range.start || _position >= range.end) {
        const bool ends = number > 1 && !_loops && _position >= range.end;
        range.from = ends ? range.end : range.start;
        _goesOnAfter.reset();
    }
    _source = std::make_shared<QMTracksSource>(_tracks, _rate, range, _goesOnAfter.has_value());
    return std::make_shared<QMReel>(number, _source, _source->ahead(), range, voices(), _goesOnAfter);
}

QMReel::Voices QMMixerPlayer::voices() const {
    QMReel::Voices voices;
    for (const auto &track : _tracks)
        voices.push_back(voiceOf(*track));
    return voices;
}

QMVoice QMMixerPlayer::voiceOf(const QMTrack &track) const {
    const auto &metadata = track.metadata();
    const QMSoundQuality quality = track.sound()->quality();
    const float volume = metadata->value("mute").toBool() ? 0 : metadata->value("volume").toFloat();
    const auto gain = [&](int channel) {
        // The selection of channels matters for stereo sounds; a mono sound goes to both sides
        // with its full volume.
        return quality.channels() == 1 || _range.channelSelected(channel) ? volume : 0;
    };
    // The scale is the number of the sound's frames for one frame of the timeline: 44100 / 48000 =
    // 0.91875.
    return {.left = gain(0),
            .right = gain(1),
            .volumes = track.volumes()->volumes(),
            .pannings = track.pannings()->volumes(),
            .scale = quality.rate() / _rate,
            .offset = track.offset(),
            .type = track.type(),
            .channels = quality.channels()};
}

void QMMixerPlayer::adjustVoices(const platform::Notice &) {
    if (isPlaying())
        reel()->setVoices(voices());
}

/// Changed settings apply to the sound that is read next. Other effects need a new reel.
void QMMixerPlayer::followEffects(const platform::Notice &) {
    if (isPlaying() && !_source->followEffects(_tracks))
        goOn();
}
