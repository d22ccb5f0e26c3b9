#pragma once

#include "framework/model/QMSoundSelection.h"
#include "framework/playback/QMOutputPlayer.h"

class QMPlaybackListener;
class QMTrack;
class QMTracksSource;

/// Plays tracks together. Their volume, place, envelopes and effects may change while they play; what was
/// moved or edited is heard after a jump. Positions count frames of the timeline.
class QMMixerPlayer : public QMOutputPlayer {
public:
    QMMixerPlayer();

    /// Stops. The rate is that of the timeline.
    void setTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks, double rate);
    /// What is played, and with which channels. While it plays it goes on where it is without a break, also
    /// with tracks that were edited; from the start of a range that it is not in, and not from behind its end
    /// unless it loops.
    void setRange(const QMSoundSelection &range, bool loops);

    bool start() override;
    /// While it is stopped: where it will start, if that is in the range. While it plays, a jump behind the
    /// end ends it, unless it loops.
    void jumpTo(int64_t position);
    /// What is heard, now or at a time close to it.
    int64_t position(platform::AudioTime time = platform::Devices::shared().now()) const;

    float volume() const { return _volume; }
    void setVolume(float volume);
    float speed() const { return _speed; }
    void setSpeed(float octaves);

    /// From the next start on. Null: nobody.
    void setListener(const std::shared_ptr<QMPlaybackListener> &listener) { _listener = listener; }

    /// For meters: the square root of the amplitude.
    float leftLevel() const;
    float rightLevel() const;

private:
    std::shared_ptr<QMReel> makeReel(int number) override;
    double rate() const override { return _rate; }
    void prepare(QMSoundMixer &mixer) override;
    void hasStopped() override;

    QMReel::Voices voices() const;
    QMVoice voiceOf(const QMTrack &track) const;
    void adjustVoices(const platform::Notice &);
    void followEffects(const platform::Notice &);
    void goOn();

    std::vector<std::shared_ptr<QMTrack>> _tracks;
    double _rate = 48000;
    QMSoundSelection _range;
    bool _loops = false;
    int64_t _position = 0;               ///< where it begins
    std::optional<int64_t> _goesOnAfter; ///< see QMReel
    float _volume = 1;
    float _speed = 0;
    std::shared_ptr<QMPlaybackListener> _listener;
    platform::SerialQueue _listening;
    std::shared_ptr<QMTracksSource> _source; ///< of the reel; null while stopped
};
