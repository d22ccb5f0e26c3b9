#include "framework/sources/QMSoundMerger.h"

#include "framework/sources/QMAudioConverter.h"

#include <algorithm>

using platform::AudioBuffers;
using platform::StreamDescription;

StreamDescription QMSoundMerger::format() const {
    return StreamDescription::native(_sides[0]->format().rate, 2);
}

void QMSoundMerger::start() {
    const StreamDescription mono = format().withChannels(1);
    for (std::shared_ptr<QMAudioSource> &side : _sides) {
        if (side->format() != mono)
            side = std::make_shared<QMAudioConverter>(side, mono);
        side->start();
    }
}

void QMSoundMerger::stop() {
    for (const std::shared_ptr<QMAudioSource> &side : _sides)
        side->stop();
}

bool QMSoundMerger::isRunning() const { return _sides[0]->isRunning() && _sides[1]->isRunning(); }

bool QMSoundMerger::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    const int64_t asked = frames;
    const int64_t left = _sides[0]->retrieveAll(buffers.part(0, 1), asked);
    const int64_t right = _sides[1]->retrieveAll(buffers.part(1, 1), asked);
    const bool failed = std::min(left, right) < asked && error();
    frames = failed ? 0 : std::max(left, right);
    constexpr int64_t Sample = sizeof(float);
    if (left < frames)
        buffers.part(0, 1).silence(left * Sample, (frames - left) * Sample);
    if (right < frames)
        buffers.part(1, 1).silence(right * Sample, (frames - right) * Sample);
    return frames > 0;
}

std::optional<platform::Error> QMSoundMerger::error() const {
    const std::optional<platform::Error> left = _sides[0]->error();
    return left ? left : _sides[1]->error();
}

const QMAudioSource &QMSoundMerger::longer() const {
    return _sides[0]->approximateFrames() > _sides[1]->approximateFrames() ? *_sides[0] : *_sides[1];
}
