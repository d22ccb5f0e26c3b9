#pragma once

#include "framework/playback/QMChannelMap.h"
#include "framework/playback/QMPlayedSound.h"
#include "framework/playback/QMReel.h"
#include "platform/audio/Varispeed.h"
#include "platform/events/Latest.h"

#include <atomic>
#include <cmath>

/// Plays reels on a device, at any rate and speed. Every start, stop, jump and switch is faded. When one reel
/// continues another, the two are crossfaded, which is audible only if they differ.
///
/// The main thread controls the mixer, and the device's thread calls take().
class QMSoundMixer {
public:
    explicit QMSoundMixer(double rate); ///< the rate of the reels
    ~QMSoundMixer();
    /// Sets a receiver of the played sound, for the lifetime of the mixer. Call this before the first turn.
    void setPlayedSound(const std::shared_ptr<QMPlayedSound> &sound) { _playedSound = sound; }

    /// Called by the device's thread for each turn.
    void take(const platform::AudioTurn &turn);

    /// Starts a reel, which may take a moment, and changes to it. The device's thread must not call this.
    void play(const std::shared_ptr<QMReel> &reel);
    int newest() const { return _newest; } ///< returns the number of the last reel, or 0 if there was none
    /// Turning the mixer off fades the sound out; its position stays.
    void setOn(bool on);
    bool hasFadedOut() const { return _hasFadedOut; }
    void setVolume(float volume) { _volume = volume; }
    void setSpeed(double speed) { _speed = speed; }
    void setOutputMap(const QMChannelMap &map) { _map.publish(std::make_unique<const QMChannelMap>(map)); }

    /// What is heard at a time.
    struct Heard {
        int reel = 0;       ///< the number of the reel; 0 before the first
        double frames = 0;  ///< frames heard of the reel; negative while the previous one is still heard
        double total = 0;   ///< frames heard of all reels
        bool ended = false; ///< the reel has ended
        float left = 0, right = 0; ///< mean squares over about a tenth of a second
    };
    Heard heard(platform::AudioTime now) const;

private:
    struct Turn {
        Heard end;                ///< the state at the end of the turn
        platform::AudioTime time; ///< when that end is heard
        double rate = 0;          ///< frames of the reel per second
        double length = HUGE_VAL; ///< of the reel, when it is known
    };

    int64_t playReel(const platform::AudioBuffers &speakers, int64_t frames);
    void changeReel();
    void fadeIn(const platform::AudioBuffers &speakers, int64_t frames);
    void addTail(const platform::AudioBuffers &speakers, int64_t frames);
    void fade(int64_t frames, bool on, double rate);
    void put(const platform::AudioBuffers &output, int64_t frames, const QMChannelMap &map);
    void measure(int64_t frames, double rate);

    const double _rate;
    std::atomic<int> _newest = 0;
    std::atomic<bool> _on = true;
    std::atomic<bool> _hasFadedOut = false;
    std::atomic<float> _volume = 1;
    std::atomic<double> _speed = 1;
    platform::Published<QMChannelMap> _map;
    platform::Published<std::shared_ptr<QMReel>> _reels;
    platform::Latest<Turn> _last;
    std::shared_ptr<QMPlayedSound> _playedSound; ///< null if nobody listens

    // The following members belong to the device's thread.
    QMReel *_reel = nullptr;
    int _layout = 2;
    platform::Varispeed _varispeed;
    const platform::AudioBlock _speakers; ///< the sound of a turn, for each speaker
    const int64_t _jumpFade;              ///< length of a fade, in frames of the reel
    int64_t _presence = 0;             ///< position in the fade: at _jumpFade, the reel has its full volume
    const platform::AudioBlock _tail;  ///< the fading end of the previous reel
    int64_t _tailAt = 0, _tailEnd = 0; ///< the part of _tail that is still to be played
    std::atomic<int64_t> _taken = 0;   ///< frames of all reels; other threads read it
    double _gain = 0;                  ///< 0 while off and 1 while on, or a value in between while fading
    float _lastVolume = 1;
    float _left = 0, _right = 0;
};
