#pragma once

#include "platform/audio/FrameRing.h"

class QMPlaybackListener;

/// Passes the sound that a device has played to a listener.
class QMPlayedSound {
public:
    QMPlayedSound() : _ring(2, 48'000) {}

    /// Called by the device's thread.
    void push(const platform::AudioBuffers &buffers, int64_t frames, double rate);
    /// Ends the sound.
    void close() { _ring.close(); }

    /// Calls the listener, and returns when the sound has ended and the listener has got all of it.
    void deliverTo(QMPlaybackListener &listener);

private:
    platform::FrameRing _ring;
    std::atomic<double> _rate = 0; ///< of the frames that are being pushed
};
