#pragma once

#include "framework/sources/QMAudioSource.h"
#include "platform/audio/ByteRing.h"

/// Passes samples of any interleaved format from the thread that pushes them to the one that pulls them.
/// Neither waits.
class QMBytesPushThroughSource : public QMAudioSource {
public:
    explicit QMBytesPushThroughSource(int64_t capacity) : _ring(capacity) {} ///< in bytes

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &format) const override;
    /// Sets the format of the samples that will be pushed.
    bool setFormat(const platform::StreamDescription &format) override;

    /// Pushes whole frames. Returns the number of bytes for which there was room; the others are lost.
    int64_t pushBytes(const void *bytes, int64_t count);
    /// Returns the number of bytes that haven't been pulled.
    int64_t bufferData() const { return _ring.count(); }

    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    bool moreToCome() const override { return true; }

private:
    platform::ByteRing _ring;
    platform::StreamDescription _format = platform::StreamDescription::interleaved(44100, 2, 16);
};
