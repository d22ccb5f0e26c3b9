#pragma once

#include "framework/sources/QMFloatTransformer.h"

/// The base of effects that depend on the position of a frame in their range. Positions count from the
/// range's first frame: negative ones, and those from length() on, belong to frames around the range.
class QMRangeTransformer : public QMFloatTransformer {
public:
    void setSelection(const QMSoundSelection &selection) override;
    void setMargins(int64_t before, int64_t after) override;
    void start() override;
    void jumpTo(int64_t position) override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

protected:
    virtual void transformRange(const platform::AudioBuffers &buffers, int64_t position, int64_t frames) = 0;

    /// Returns the length of the range in frames, or 0 if it has no end.
    int64_t length() const { return _length; }
    void setLength(int64_t frames) { _length = frames; }

private:
    int64_t _length = 0;
    int64_t _first = 0;  ///< the beginning of the range in the sound
    int64_t _before = 0; ///< the number of frames before the range
    int64_t _position = 0;
};
