#pragma once

#include "framework/playback/QMChannelMap.h"
#include "platform/audio/FrameRing.h"
#include "platform/audio/Varispeed.h"
#include "platform/events/Notifications.h"
#include "platform/events/Published.h"

#include <QObject>

/// Live sound on its way from an input device's thread to who plays it.
class MonitorFeed {
public:
    explicit MonitorFeed(int channels);
    void push(const platform::AudioBuffers &channels, const platform::AudioTurn &turn);

    platform::FrameRing ring;
    std::atomic<double> rate = 0;    ///< of what comes; 0: nothing yet
    std::atomic<int64_t> length = 0; ///< of the turns in which it comes
};

/// Lets live sound be heard where documents are heard, a turn or two after it came. The clocks of the two
/// devices differ, so it is played a little faster or slower, by less than one hears. What is recorded knows
/// nothing of that.
class InputMonitor : public QObject {
public:
    /// Of a recorder source. With a reserve of seconds it is heard later, and turns may come irregularly.
    explicit InputMonitor(int configuration, double reserve = 0);
    platform::Result<> open();

    /// Takes the channels of the configuration.
    const std::shared_ptr<MonitorFeed> &feed() const { return _feed; }

private:
    void followSettings(const platform::Notice &);
    void followDeviceSettings(const platform::Notice &notice);
    void followDevice();

    void play(const platform::AudioTurn &turn);
    double speedFor(const platform::AudioTurn &turn);
    void put(const platform::AudioTurn &turn, int64_t frames);

    const int _configuration;
    const double _reserve;
    const std::shared_ptr<MonitorFeed> _feed;
    platform::Published<QMChannelMap> _map;

    // The output device's thread's.
    platform::Varispeed _varispeed;
    const platform::AudioBlock _block;
    bool _isFilling = true; ///< silent, until enough has come
    double _waiting = 0;    ///< frames before a turn, on average
    int64_t _faded = 0;     ///< frames since it began to sound

    std::unique_ptr<platform::AudioStream> _stream;
};
