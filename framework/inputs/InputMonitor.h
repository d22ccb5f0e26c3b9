#pragma once

#include "framework/playback/QMChannelMap.h"
#include "platform/audio/FrameRing.h"
#include "platform/audio/Varispeed.h"
#include "platform/events/Notifications.h"
#include "platform/events/Published.h"

#include <QObject>

/// Passes live sound from the thread of an input device to the one that plays it.
class MonitorFeed {
public:
    explicit MonitorFeed(int channels);
    void push(const platform::AudioBuffers &channels, const platform::AudioTurn &turn);

    platform::FrameRing ring;
    std::atomic<double> rate = 0;    ///< of the incoming sound; 0 before the first turn
    std::atomic<int64_t> length = 0; ///< in frames, of the incoming turns
};

/// Plays live sound on the output for documents, a turn or two after it came in. The clocks of the two
/// devices differ, so the sound is played slightly faster or slower, which can't be heard. This doesn't
/// affect recordings.
class InputMonitor : public QObject {
public:
    /// The configuration is that of a recorder source. With a reserve, the sound is played that many seconds
    /// later, so that it may arrive irregularly.
    explicit InputMonitor(int configuration, double reserve = 0);
    platform::Result<> open();

    /// Returns the feed, which expects the channels of the configuration.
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

    // The following members belong to the thread of the output device.
    platform::Varispeed _varispeed;
    const platform::AudioBlock _block;
    bool _isFilling = true; ///< plays silence until enough sound has arrived
    double _waiting = 0;    ///< average number of frames in the feed before a turn
    int64_t _faded = 0;     ///< frames since the sound began to fade in

    std::unique_ptr<platform::AudioStream> _stream;
};
