#pragma once

#include "framework/sources/QMAudioSource.h"
#include "platform/audio/FrameRing.h"

/// Passes frames of floats from the thread that pushes them to the one that pulls them. Neither waits, so
/// either may be a device's.
class QMPushThroughSource : public QMAudioSource {
public:
    QMPushThroughSource(int channels, int64_t capacity) : _ring(channels, capacity) {} ///< in frames

    void setRate(double rate) { _rate = rate; }
    platform::StreamDescription format() const override {
        return platform::StreamDescription::native(_rate, _ring.channels());
    }
    bool handlesFormat(const platform::StreamDescription &wanted) const override {
        return wanted == format();
    }

    /// Returns the number of frames for which there was room; the others are lost.
    int64_t pushData(const platform::AudioBuffers &buffers, int64_t frames) {
        return _ring.write(buffers, frames);
    }
    int64_t framesInBuffer() const { return _ring.count(); }

    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        frames = _ring.read(buffers, frames);
        return frames > 0;
    }
    bool moreToCome() const override { return true; }

private:
    platform::FrameRing _ring;
    double _rate = 0;
};
