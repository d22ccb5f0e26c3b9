#pragma once

#include "platform/audio/AudioBuffers.h"

/// Gets the sound of a player as it is sent to the device, with its volume and speed, left and right. All
/// calls come from one background thread. If a call takes over a second, frames are lost.
class QMPlaybackListener {
public:
    virtual ~QMPlaybackListener() = default;

    /// Called before the first frame, and when the device continues at another rate.
    virtual void setPlaybackRate(double rate) = 0;
    virtual void startPushing() = 0;
    virtual void pushData(const platform::AudioBuffers &buffers, int64_t frames) = 0;
    virtual void stopPushing() = 0;
};
