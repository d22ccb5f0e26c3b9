#include "framework/effects/QMRangeTransformer.h"

#include "framework/model/QMSoundSelection.h"

void QMRangeTransformer::setSelection(const QMSoundSelection &selection) {
    _first = selection.start();
    _length = selection.length();
    _before = 0;
}

void QMRangeTransformer::setMargins(int64_t before, int64_t after) {
    _first += before;
    _length -= before + after;
    _before = before;
}

void QMRangeTransformer::start() {
    _position = -_before;
    QMFloatTransformer::start();
}

void QMRangeTransformer::jumpTo(int64_t position) {
    _position = position - _first;
    QMFloatTransformer::jumpTo(position);
}

void QMRangeTransformer::transformData(const platform::AudioBuffers &buffers, int64_t &frames) {
    transformRange(buffers, _position, frames);
    _position += frames;
}
