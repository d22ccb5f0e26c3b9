#include "framework/model/QMSummary.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace {

/// A signed sample of three bytes.
struct Int24 {
    uint8_t bytes[3];
    operator int32_t() const {
        return int32_t(uint32_t(bytes[0]) << 8 | uint32_t(bytes[1]) << 16 | uint32_t(bytes[2]) << 24) >> 8;
    }
};

/// The lowest and the highest sample of each channel in interleaved frames.
template <class Sample, class Value> struct Extremes {
    // The number of samples that are compared in parallel, for the compiler's vectors. With 1, 2, 4, 8 or 16
    // channels, each lane always gets the same channel.
    static constexpr int Lanes = 32;
    std::array<Value, Lanes> low, high;

    void add(Value value, int lane) {
        // With the comparison in this order, values that aren't a number are ignored.
        low[size_t(lane)] = value < low[size_t(lane)] ? value : low[size_t(lane)];
        high[size_t(lane)] = value > high[size_t(lane)] ? value : high[size_t(lane)];
    }

    Extremes(const Sample *samples, int channels, int64_t frames) {
        low.fill(std::numeric_limits<Value>::max());
        high.fill(std::numeric_limits<Value>::lowest());
        const int64_t count = frames * channels;
        const int lanes = Lanes / channels * channels;
        int64_t at = 0;
        if (lanes == Lanes) {
            for (; at + Lanes <= count; at += Lanes)
                for (int lane = 0; lane < Lanes; lane++)
                    add(samples[at + lane], lane);
        }
        for (int lane = 0; at < count; at++, lane = lane + 1 == lanes ? 0 : lane + 1)
            add(samples[at], lane);
        for (int lane = channels; lane < lanes; lane++) {
            Value &lowest = low[size_t(lane % channels)], &highest = high[size_t(lane % channels)];
            lowest = std::min(lowest, low[size_t(lane)]);
            highest = std::max(highest, high[size_t(lane)]);
        }
    }
};

template <class Sample, class Value>
void findPeaksOf(const void *samples, int64_t frames, int channels, double fullScale, QMPeak *peaks) {
    const Extremes<Sample, Value> found(static_cast<const Sample *>(samples), channels, frames);
    for (size_t channel = 0; channel < size_t(channels); channel++) {
        const bool any = found.low[channel] <= found.high[channel];
        peaks[channel] =
            any ? QMPeak{float(found.low[channel] / fullScale), float(found.high[channel] / fullScale)}
                : QMPeak{0, 0};
    }
}

/// Converts a value to 16 bits, rounded away from 0, so that even the quietest sound is visible.
int16_t toEntry(double value) {
    const double scaled = value * 32767;
    return int16_t(std::clamp(value < 0 ? std::floor(scaled) : std::ceil(scaled), -32767.0, 32767.0));
}

} // namespace

void QMSummary::findPeaks(const QMSoundQuality &quality, const void *samples, int64_t frames,
                          QMPeak *channels) {
    const int count = quality.channels();
    switch (quality.bytes()) {
    case 1:
        return findPeaksOf<int8_t, int8_t>(samples, frames, count, 0x80, channels);
    case 2:
        return findPeaksOf<int16_t, int16_t>(samples, frames, count, 0x8000, channels);
    case 3:
        return findPeaksOf<Int24, int32_t>(samples, frames, count, 0x800000, channels);
    default:
        return findPeaksOf<float, float>(samples, frames, count, 1, channels);
    }
}

QMSummary::QMSummary(const QMSoundQuality &quality, const void *samples, int64_t frames) {
    append(quality, samples, frames);
}

void QMSummary::append(const QMSoundQuality &quality, const void *samples, int64_t frames) {
    _channels = quality.channels();
    if (_levels.empty())
        _levels.emplace_back();
    int64_t changed = _frames / Factor;
    addToFinestLevel(quality, samples, frames);
    for (size_t level = 1; entries(int(level) - 1) > Step; level++)
        updateLevel(level, changed /= Step);
}

void QMSummary::addToFinestLevel(const QMSoundQuality &quality, const void *samples, int64_t frames) {
    constexpr Entry Nothing{std::numeric_limits<int16_t>::max(), std::numeric_limits<int16_t>::min()};
    auto *bytes = static_cast<const std::byte *>(samples);
    std::vector<QMPeak> peaks(static_cast<size_t>(_channels));
    const int64_t end = _frames + frames;
    _levels[0].resize(size_t((end + Factor - 1) / Factor * _channels), Nothing);
    while (_frames < end) {
        const int64_t count = std::min(Factor - _frames % Factor, end - _frames);
        findPeaks(quality, bytes, count, peaks.data());
        Entry *entry = &_levels[0][size_t(_frames / Factor * _channels)];
        for (const QMPeak &peak : peaks)
            entry++->add({toEntry(peak.low), toEntry(peak.high)});
        bytes += count * quality.sample();
        _frames += count;
    }
}

/// Updates a level from the next finer one, whose entries before from haven't changed.
void QMSummary::updateLevel(size_t level, int64_t from) {
    if (level == _levels.size()) {
        _levels.emplace_back();
        from = 0;
    }
    const std::vector<Entry> &finer = _levels[level - 1];
    std::vector<Entry> &coarser = _levels[level];
    coarser.resize(size_t(from * _channels));
    const int64_t count = int64_t(finer.size()) / _channels;
    for (int64_t start = from * Step; start < count; start += Step) {
        for (int channel = 0; channel < _channels; channel++) {
            Entry all = finer[size_t(start * _channels + channel)];
            for (int64_t i = start + 1; i < std::min(start + Step, count); i++)
                all.add(finer[size_t(i * _channels + channel)]);
            coarser.push_back(all);
        }
    }
}

int64_t QMSummary::entries(int level) const { return int64_t(_levels[size_t(level)].size()) / _channels; }

QMPeak QMSummary::peak(int channel, int64_t from, int64_t to) const {
    int16_t low = std::numeric_limits<int16_t>::max(), high = std::numeric_limits<int16_t>::min();
    const auto add = [&](int level, int64_t first, int64_t last) {
        for (int64_t i = first; i < last; i++) {
            const Entry &entry = _levels[size_t(level)][size_t(i * _channels + channel)];
            low = std::min(low, entry.low);
            high = std::max(high, entry.high);
        }
    };
    // Begins with the finest level. On each level, only the entries that don't fill one of the next level are
    // read.
    int64_t first = from / Factor;
    int64_t last = std::min((to + Factor - 1) / Factor, _levels.empty() ? 0 : entries(0));
    for (int level = 0; first < last; level++) {
        const int64_t innerFirst = (first + Step - 1) / Step, innerLast = last / Step;
        if (level + 1 == int(_levels.size()) || innerFirst >= innerLast) {
            add(level, first, last);
            break;
        }
        add(level, first, innerFirst * Step);
        add(level, innerLast * Step, last);
        first = innerFirst;
        last = innerLast;
    }
    return low <= high ? QMPeak{float(low) / 32767, float(high) / 32767} : QMPeak{};
}
