#pragma once

#include "platform/audio/FrameRing.h"

class QMPlaybackListener;

/// What a device has played, on its way to a listener.
class QMPlayedSound {
public:
    QMPlayedSound() : _ring(2, 48'000) {}

    /// The device's thread.
    void push(const platform::AudioBuffers &buffers, int64_t frames, double rate);
    /// Nothing more will come.
    void close() { _ring.close(); }

    /// Until it is closed and the listener has heard all.
    void deliverTo(QMPlaybackListener &listener);

private:
    platform::FrameRing _ring;
    std::atomic<double> _rate = 0; ///< of the frames that are pushed
};
