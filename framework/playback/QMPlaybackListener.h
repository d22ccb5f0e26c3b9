#pragma once

#include "platform/audio/AudioBuffers.h"

/// Hears what a player plays, as the device gets it: with its volume and speed, left and right. All calls
/// come from one background thread, which may take its time: frames that it is a second late for are lost.
class QMPlaybackListener {
public:
    virtual ~QMPlaybackListener() = default;

    /// Before the first frame, and when the device goes on at another rate.
    virtual void setPlaybackRate(double rate) = 0;
    virtual void startPushing() = 0;
    virtual void pushData(const platform::AudioBuffers &buffers, int64_t frames) = 0;
    virtual void stopPushing() = 0;
};
