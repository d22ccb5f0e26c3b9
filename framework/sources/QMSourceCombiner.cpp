/*
 * Converts all sources to the rate of the first, then lets each one write directly into those of
 * the caller's buffers that belong to its channels. The constructor works out this assignment
 * once, as _places, and each pull follows it. Length and position are those of the source with the
 * most frames.
 */
#include "framework/sources/QMSourceCombiner.h"

#include "framework/sources/QMAudioConverter.h"

#include <algorithm>
#include <numeric>
#include <utility>

using platform::AudioBuffers;
using platform::StreamDescription;

QMSourceCombiner::QMSourceCombiner(const Sources &sources, const std::vector<int> &order) {
    const double rate = sources.empty() ? 0 : sources.front()->format().rate;
    int channels = 0;
    for (const auto &source : sources) {
        const auto format = StreamDescription::native(rate, int(source->format().channels));
        channels += int(format.channels);
        _sources.push_back(QMAudioConverter::convertedTo(format, source));
    }
    _format = StreamDescription::native(rate, channels);
    _places.resize(size_t(channels));
    std::iota(_places.begin(), _places.end(), 0);
    // This inverts the order: {2, 0, 1} gives the places {1, 2, 0}, so channel 0 goes to output 1.
    // Unless each channel occurs once, two may get the same buffer.
    for (size_t place = 0; place < order.size(); place++)
        _places[size_t(order[place])] = int(place);
}

void QMSourceCombiner::start() {
    for (const auto &source : _sources)
        source->start();
}

void QMSourceCombiner::stop() {
    for (const auto &source : _sources)
        source->stop();
}

bool QMSourceCombiner::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    const int64_t asked = std::exchange(frames, 0);
    auto place = _places.begin();
    bool failed = false;
    // The place runs on from source to source, so the channels are counted as in the constructor.
    for (const auto &source : _sources) {
        AudioBuffers own;
        for (uint32_t i = 0; i < source->format().channels; i++)
            own.add(buffers[*place++]);
        const int64_t came = source->retrieveAll(own, asked);
        // A float has 4 bytes: if 300 of 512 frames came, 848 bytes are silenced from byte 1200
        // on.
        own.silence(came * 4, (asked - came) * 4);
        frames = std::max(frames, came);
        // Coming up short is no failure in itself, because a source may simply have ended.
        failed = failed || (came < asked && source->error());
    }
    if (failed)
        frames = 0;
    return frames > 0;
}

std::optional<platform::Error> QMSourceCombiner::error() const {
    for (const auto &source : _sources)
        if (const auto error = source->error())
            return error;
    return {};
}

bool QMSourceCombiner::isRunning() const {
    return std::ranges::all_of(_sources, [](const auto &source) { return source->isRunning(); });
}

const QMAudioSource *QMSourceCombiner::longest() const {
    const auto longest = std::ranges::max_element(
        _sources, {}, [](const auto &source) { return source->approximateFrames(); });
    return longest == _sources.end() ? nullptr : longest->get();
}

int64_t QMSourceCombiner::approximateFrames() const { return longest() ? longest()->approximateFrames() : 0; }

double QMSourceCombiner::approximatePos() const { return longest() ? longest()->approximatePos() : 0; }
