/*
 * Pulls frames from input(), which is the converter if there is one and the source otherwise, and
 * lets the effect change them in place. Whatever replaces the source, the format or the converter
 * goes through changeInput(), so that a running chain stops its old input and starts the new one.
 */
#include "framework/sources/QMAudioTransformer.h"

#include "framework/sources/QMAudioConverter.h"

using platform::AudioBuffers;
using platform::StreamDescription;

template <class Change> void QMAudioTransformer::changeInput(const Change &change) {
    if (_running)
        input().stop();
    change();
    if (_running)
        input().start();
}

void QMAudioTransformer::setSource(const std::shared_ptr<QMAudioSource> &source) {
    changeInput([&] {
        // This takes over the format of the new source, so converterIfNeeded() then finds equal
        // formats and a previous converter is dropped.
        QMBasicAudioTransformer::setSource(source);
        _converter = converterIfNeeded();
    });
}

bool QMAudioTransformer::setFormat(const StreamDescription &format) {
    changeInput([&] {
        _format = format;
        _converter = converterIfNeeded();
    });
    return true;
}

void QMAudioTransformer::setConverter(const std::shared_ptr<QMAudioConverter> &converter) {
    changeInput([&] { _converter = converter; });
}

std::shared_ptr<QMAudioConverter> QMAudioTransformer::converterIfNeeded() const {
    const StreamDescription format = source()->format();
    if (format.isEmpty() || _format.isEmpty() || format == _format)
        return nullptr;
    return std::make_shared<QMAudioConverter>(source(), _format);
}

void QMAudioTransformer::start() {
    QMBasicAudioTransformer::start();
    _running = true;
}

void QMAudioTransformer::stop() {
    _running = false;
    QMBasicAudioTransformer::stop();
}

bool QMAudioTransformer::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    // If the pull fails, the effect doesn't get to see the buffers.
    if (!input().retrieveData(buffers, frames))
        return false;
    transformData(buffers, frames);
    return frames > 0;
}

QMAudioSource &QMAudioTransformer::input() const {
    if (_converter)
        return *_converter;
    return QMBasicAudioTransformer::input();
}
