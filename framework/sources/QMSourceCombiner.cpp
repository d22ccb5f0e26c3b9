#include "framework/sources/QMSourceCombiner.h"

#include "framework/sources/QMAudioConverter.h"

#include <algorithm>
#include <numeric>

using platform::AudioBuffers;
using platform::StreamDescription;

QMSourceCombiner::QMSourceCombiner(const Sources &sources, std::vector<int> order) :
    _order(std::move(order)) {
    const double rate = sources.empty() ? 0 : sources.front()->format().rate;
    int channels = 0;
    for (const auto &source : sources) {
        const auto format = StreamDescription::native(rate, int(source->format().channels));
        channels += int(format.channels);
        _sources.push_back(QMAudioConverter::convertedTo(format, source));
    }
    _format = StreamDescription::native(rate, channels);
    if (_order.empty()) {
        _order.resize(size_t(channels));
        std::iota(_order.begin(), _order.end(), 0);
    }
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
    std::vector<platform::AudioBuffer> ordered(_order.size());
    for (size_t place = 0; place < _order.size(); place++)
        ordered[size_t(_order[place])] = buffers[int(place)];

    const int64_t asked = frames;
    std::vector<int64_t> came;
    auto next = ordered.begin();
    for (const auto &source : _sources) {
        AudioBuffers own;
        for (uint32_t i = 0; i < source->format().channels; i++)
            own.add(*next++);
        came.push_back(source->retrieveAll(own, asked));
        own.silence(came.back() * 4, (asked - came.back()) * 4);
    }
    frames = came.empty() ? 0 : *std::max_element(came.begin(), came.end());
    return frames > 0;
}

std::optional<platform::Error> QMSourceCombiner::error() const {
    for (const auto &source : _sources)
        if (const auto error = source->error())
            return error;
    return {};
}

int64_t QMSourceCombiner::approximateFrames() const {
    int64_t longest = 0;
    for (const auto &source : _sources)
        longest = std::max(longest, source->approximateFrames());
    return longest;
}
