/*
 * Limits each request to the bytes that remain, and ends the sound when the stream delivers fewer,
 * keeping the stream's error if there is one.
 */
#include "app/formats/QMStreamSoundReader.h"

#include "framework/base/CStream.h"
#include "platform/base/Errors.h"

#include <algorithm>

bool QMStreamSoundReader::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    const int64_t wanted = std::min(frames * _format.bytesPerFrame, _length - _pos);
    const int64_t there = _source.ReadData(buffers[0].data, wanted);
    frames = there / _format.bytesPerFrame;
    _pos += there;
    // At the end both are 0, so no frames are left and the result is false.
    if (there == wanted)
        return frames > 0;
    // A file that ends too early has its sound up to there.
    if (const int code = _source.LastError(); code > 0)
        _error = platform::errorWithCode(code);
    return false;
}
