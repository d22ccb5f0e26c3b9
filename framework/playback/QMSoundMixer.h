#pragma once

#include "framework/playback/QMChannelMap.h"
#include "framework/playback/QMPlayedSound.h"
#include "framework/playback/QMReel.h"
#include "platform/audio/Varispeed.h"
#include "platform/events/Latest.h"

#include <atomic>
#include <cmath>

/// Plays reels on a device, at any rate and speed. All that is switched, jumps or begins and ends fades;
/// where one reel goes on for another, both fade at once, which isn't heard unless they differ.
///
/// The main thread steers it, and the device's thread has its turns.
class QMSoundMixer {
public:
    explicit QMSoundMixer(double rate); ///< of the reels
    ~QMSoundMixer();
    /// Gets what is played, until the mixer goes. Before the first turn.
    void setPlayedSound(const std::shared_ptr<QMPlayedSound> &sound) { _playedSound = sound; }

    /// The device's.
    void take(const platform::AudioTurn &turn);

    /// Starts another one, which may take a moment, and goes over to it. Not the device's thread.
    void play(const std::shared_ptr<QMReel> &reel);
    int newest() const { return _newest; } ///< number of that one; 0: none yet
    /// Off: it falls silent, and stays where it is.
    void setOn(bool on);
    bool isSilent() const { return _isSilent; }
    void setVolume(float volume) { _volume = volume; }
    void setSpeed(double speed) { _speed = speed; }
    void setOutputMap(const QMChannelMap &map) { _map.publish(std::make_unique<const QMChannelMap>(map)); }

    /// What one hears.
    struct Heard {
        int reel = 0;              ///< its number; 0: none yet
        double frames = 0;         ///< of the reel that have been heard; below 0: the last one still is
        double total = 0;          ///< of all reels
        bool ended = false;        ///< there are no more
        float left = 0, right = 0; ///< mean squares of the last moments
    };
    Heard heard(platform::AudioTime now) const;

private:
    struct Turn {
        Heard end;                ///< of the turn
        platform::AudioTime time; ///< when that is heard
        double rate = 0;          ///< frames of the reel in a second
        double length = HUGE_VAL; ///< of the reel, once that is known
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
    std::atomic<bool> _isSilent = false;
    std::atomic<float> _volume = 1;
    std::atomic<double> _speed = 1;
    platform::Published<QMChannelMap> _map;
    platform::Published<std::shared_ptr<QMReel>> _reels;
    platform::Latest<Turn> _last;
    std::shared_ptr<QMPlayedSound> _playedSound; ///< null: nobody listens

    // The device thread's.
    QMReel *_reel = nullptr;
    int _layout = 2;
    platform::Varispeed _varispeed;
    const platform::AudioBlock _speakers; ///< what a turn is made of
    const int64_t _jumpFade;              ///< frames of a reel in which it comes and goes
    int64_t _presence = 0;                ///< of these: the reel is there
    const platform::AudioBlock _tail;     ///< how the last reel fades
    int64_t _tailAt = 0, _tailEnd = 0;    ///< what of it is still to be played
    std::atomic<int64_t> _taken = 0;      ///< frames of all reels; others look at it
    double _gain = 0;                     ///< 0 while off, else 1, or on its way
    float _lastVolume = 1;
    float _left = 0, _right = 0;
};
