#pragma once

#include "framework/model/QMSoundSelection.h"
#include "framework/playback/QMOutputPlayer.h"

class QMPlaybackListener;
class QMTrack;
class QMTracksSource;

/// Plays tracks together. Changes of volume, panning, envelopes and effects are heard while they play;
/// changes of clips and samples are heard after a jump. Positions are in frames of the timeline.
class QMMixerPlayer : public QMOutputPlayer {
public:
    QMMixerPlayer();

    /// Stops playing, and sets the tracks. The rate is that of the timeline.
    void setTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks, double rate);
    /// Sets the range and the channels to play. If the player is running, it continues at its position
    /// without a break, also with tracks that were edited. It jumps to the start of a range that doesn't
    /// contain its position, and ends if it is behind the range, unless it loops.
    void setRange(const QMSoundSelection &range, bool loops);

    bool start() override;
    /// While stopped, sets the position at which playing begins, if it is in the range. While playing, a jump
    /// behind the end stops the player, unless it loops.
    void jumpTo(int64_t position);
    /// Returns the position that is heard now, or at a time close to now.
    int64_t position(platform::AudioTime time = platform::Devices::shared().now()) const;

    float volume() const { return _volume; }
    void setVolume(float volume);
    float speed() const { return _speed; }
    void setSpeed(float octaves);

    /// Sets the listener from the next start on; null for none.
    void setListener(const std::shared_ptr<QMPlaybackListener> &listener) { _listener = listener; }

    /// For meters: both return the square root of the amplitude.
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
    int64_t _position = 0;               ///< where playing begins
    std::optional<int64_t> _goesOnAfter; ///< see QMReel
    float _volume = 1;
    float _speed = 0;
    std::shared_ptr<QMPlaybackListener> _listener;
    platform::SerialQueue _listening;
    std::shared_ptr<QMTracksSource> _source; ///< the source of the reel; null while stopped
};
