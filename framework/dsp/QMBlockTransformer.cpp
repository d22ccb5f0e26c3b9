#include "framework/dsp/QMBlockTransformer.h"

#include "framework/dsp/QMFFT.h"
#include "framework/dsp/WindowFunction.h"

#include <algorithm>
#include <cmath>
#include <utility>

using platform::AudioBlock;
using platform::AudioBuffers;

static constexpr int64_t Sample = sizeof(float);

QMBlockTransformer::QMBlockTransformer(int size, int changed) : _nominalSize(size), _nominalStep(changed) {}

std::vector<float> QMBlockTransformer::fade(int size) const {
    return blockWindow(WindowFunction::Hann, size);
}

bool QMBlockTransformer::setFormat(const platform::StreamDescription &format) {
    const bool same = QMFloatTransformer::setFormat(format);
    forget();
    return same;
}

void QMBlockTransformer::start() {
    QMFloatTransformer::start();
    forget();
}

void QMBlockTransformer::jumpTo(int64_t position) {
    QMFloatTransformer::jumpTo(position);
    forget();
}

std::optional<platform::Error> QMBlockTransformer::error() const {
    return _error ? _error : QMFloatTransformer::error();
}

int QMBlockTransformer::sizeAt(double rate, int size) {
    const double octaves = rate > 0 ? std::round(std::log2(rate / 46000)) : 0;
    // Responses are computed from half a block, which needs the size of a transform, too.
    return int(std::clamp(std::ldexp(size, int(octaves)), std::ldexp(2, QMFFT::LeastLogSize),
                          std::ldexp(1, QMFFT::MostLogSize)));
}

int64_t QMBlockTransformer::context(double rate) const { return sizeAt(rate, _nominalSize); }

/// Begins anew, with a part of the first block before the beginning of the sound.
void QMBlockTransformer::forget() {
    _size = sizeAt(format().rate, _nominalSize);
    _step = _nominalStep ? std::min(sizeAt(format().rate, _nominalStep), _size / 2) : _size / 2;
    _lead = _nominalStep ? _size / 4 : 0;
    _fade = _nominalStep ? std::vector<float>() : fade(_size);
    _sound = AudioBlock(format(), _size);
    _block = AudioBlock(format(), _size);
    _changes = AudioBlock(format(), _size / 2);
    _start = -std::max(_step, _lead);
    _came = _gone = 0;
    _ended = _waits = false;
    _error = std::nullopt;
}

int QMBlockTransformer::soundStart() const { return int(std::max<int64_t>(-_start, 0)); }

int QMBlockTransformer::soundEnd() const { return int(std::min<int64_t>(_came - _start, _size)); }

bool QMBlockTransformer::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    const int64_t asked = std::exchange(frames, 0);
    while (frames < asked) {
        const int64_t count = std::min(asked - frames, std::min(_start + _lead, _came) - _gone);
        if (count > 0) {
            const int64_t first = _gone - (_start - _step);
            buffers.after(frames * Sample).copyFrom(_block.buffers().after(first * Sample), count * Sample);
            frames += count;
            _gone += count;
        } else if (!nextBlock()) {
            break;
        }
    }
    return frames > 0;
}

/// Returns false if there is no more sound, or none at the moment.
bool QMBlockTransformer::nextBlock() {
    if (!fill() || std::max<int64_t>(_start + _lead, 0) >= _came)
        return false;
    _block.buffers().copyFrom(_sound.buffers(), _size * Sample);
    int64_t frames = _size;
    transform(_block.buffers(), frames);
    if (frames == 0 || _error) {
        _ended = true;
        _came = _gone;
        return false;
    }
    for (int i = 0; i < _block.buffers().count(); i++)
        join(i);
    _start += _step;
    return true;
}

/// Returns false if the rest of the block isn't available yet.
bool QMBlockTransformer::fill() {
    _waits = false;
    while (!_ended && _came < _start + _size) {
        int64_t count = _start + _size - _came;
        if (input().retrieveData(_sound.buffers().after((_came - _start) * Sample), count) && count > 0) {
            _came += count;
        } else {
            _waits = input().moreToCome();
            if (_waits)
                return false;
            _ended = true;
        }
    }
    return true;
}

/// Makes the next frames ready, and moves the original sound on by the same number. Only the changes made by
/// the effect are multiplied by the fades, because this would round the rest of the sound.
void QMBlockTransformer::join(int channel) {
    float *sound = _sound.buffers().samples<float>(channel);
    float *block = _block.buffers().samples<float>(channel);
    float *changes = _changes.buffers().samples<float>(channel);
    if (!_fade.empty()) {
        const int half = _size / 2;
        for (int i = 0; i < half; i++)
            block[i] = sound[i] + (changes[i] + _fade[size_t(i)] * (block[i] - sound[i]));
        for (int i = 0; i < half; i++)
            changes[i] = _fade[size_t(half + i)] * (block[half + i] - sound[half + i]);
    }
    std::copy_n(sound + _step, _size - _step, sound);
    std::fill_n(sound + _size - _step, _step, 0.0F);
}
