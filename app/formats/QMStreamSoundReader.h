#pragma once

#include "framework/sources/QMAudioSource.h"

class CStream;

/// Delivers the samples that lie in a stream from its marker on, so many bytes of them, once and as they are.
/// Nobody else moves the marker meanwhile.
class QMStreamSoundReader : public QMAudioSource {
public:
    QMStreamSoundReader(CStream &source, int64_t length, const platform::StreamDescription &format) :
        _source(source), _format(format), _length(length - length % format.bytesPerFrame) {}

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &format) const override { return format == _format; }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override { return _error; }
    int64_t approximateFrames() const override { return _length / _format.bytesPerFrame; }
    double approximatePos() const override { return _length > 0 ? double(_pos) / double(_length) : 1; }
    int64_t currentPos() const override { return _pos / _format.bytesPerFrame; }

private:
    CStream &_source;
    const platform::StreamDescription _format;
    const int64_t _length;
    int64_t _pos = 0;
    std::optional<platform::Error> _error;
};
