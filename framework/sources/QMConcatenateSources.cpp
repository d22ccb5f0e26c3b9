/*
 * Plays a list of sources as one. Only the source at _index is running; while stopped, _index
 * equals the size of the list, so current() is null and there is nothing to stop or pull.
 */
#include "framework/sources/QMConcatenateSources.h"

#include "framework/sources/QMAudioConverter.h"

QMConcatenateSources::QMConcatenateSources(const std::vector<std::shared_ptr<QMAudioSource>> &sources) :
    _sources(sources), _index(sources.size()) {
    if (!sources.empty())
        _format = sources[0]->format();
    for (std::shared_ptr<QMAudioSource> &source : _sources) {
        if (source->format() != _format)
            source = std::make_shared<QMAudioConverter>(source, _format);
    }
}

QMAudioSource *QMConcatenateSources::current() const {
    return _index < _sources.size() ? _sources[_index].get() : nullptr;
}

void QMConcatenateSources::start() {
    stop();
    _pos = 0;
    _index = 0;
    if (current())
        current()->start();
}

void QMConcatenateSources::stop() {
    if (current())
        current()->stop();
    _index = _sources.size();
}

bool QMConcatenateSources::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    const int64_t asked = frames;
    frames = 0;
    while (QMAudioSource *source = current()) {
        // If 1000 frames are asked for and a source ends after 300, the next one is started and
        // asked for 700, which go behind them in the same buffers.
        frames += source->retrieveAll(buffers.after(frames * _format.bytesPerFrame), asked - frames);
        // A source that failed or is only waiting stays current, so that error() and moreToCome()
        // can still ask it.
        if (frames == asked || source->moreToCome() || source->error())
            break;
        source->stop();
        _index++;
        if (current())
            current()->start();
    }
    _pos += frames;
    return frames > 0;
}

std::optional<platform::Error> QMConcatenateSources::error() const {
    return current() ? current()->error() : std::nullopt;
}

bool QMConcatenateSources::moreToCome() const { return current() && current()->moreToCome(); }

int64_t QMConcatenateSources::approximateFrames() const {
    int64_t sum = 0;
    for (const std::shared_ptr<QMAudioSource> &source : _sources)
        sum += source->approximateFrames();
    return sum;
}

double QMConcatenateSources::approximatePos() const {
    const int64_t length = approximateFrames();
    return length > 0 ? double(_pos) / double(length) : 0;
}
