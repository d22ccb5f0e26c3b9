#pragma once

#include "framework/sources/QMAudioSource.h"
#include "platform/audio/ByteRing.h"

/// Hands samples of any interleaved format from the thread that pushes them to the one that pulls. Neither
/// waits.
class QMBytesPushThroughSource : public QMAudioSource {
public:
    explicit QMBytesPushThroughSource(int64_t capacity) : _ring(capacity) {} ///< in bytes

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &format) const override;
    /// Says what will be pushed.
    bool setFormat(const platform::StreamDescription &format) override;

    /// Whole frames. Answers the bytes of those that there was room for; the others are lost.
    int64_t pushBytes(const void *bytes, int64_t count);
    int64_t bufferData() const { return _ring.count(); } ///< bytes that wait

    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    bool moreToCome() const override { return true; }

private:
    platform::ByteRing _ring;
    platform::StreamDescription _format = platform::StreamDescription::interleaved(44100, 2, 16);
};
