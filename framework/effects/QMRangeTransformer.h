#pragma once

#include "framework/sources/QMFloatTransformer.h"

/// The base of effects for which it matters where in their range a frame lies. Positions count from the
/// range's first frame: those before it, and from length() on, belong to frames around it.
class QMRangeTransformer : public QMFloatTransformer {
public:
    void setSelection(const QMSoundSelection &selection) override;
    void setMargins(int64_t before, int64_t after) override;
    void start() override;
    void jumpTo(int64_t position) override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

protected:
    virtual void transformRange(const platform::AudioBuffers &buffers, int64_t position, int64_t frames) = 0;

    /// Frames of the range; 0: it doesn't end.
    int64_t length() const { return _length; }
    void setLength(int64_t frames) { _length = frames; }

private:
    int64_t _length = 0;
    int64_t _first = 0;  ///< of the range, in frames of the sound
    int64_t _before = 0; ///< frames that come before the range
    int64_t _position = 0;
};
