#include "app/analysis/Statistics.h"

#include "app/analysis/InParallel.h"
#include "app/analysis/SampleReader.h"

#include <algorithm>
#include <cmath>
#include <span>

static constexpr float FullScale = 0.9999f;

namespace {

/// Measurements of a range of half windows. When ranges are joined, the window across their border is added.
struct Stretch {
    ChannelStatistics found;
    std::optional<double> first, last; ///< the mean squares of the complete half windows at both ends
};

void addWindow(ChannelStatistics &found, double before, double after) {
    const double power = (before + after) / 2;
    found.leastPower = std::min(found.leastPower, power);
    found.mostPower = std::max(found.mostPower, power);
    found.sumOfPowers += power;
    ++found.windows;
}

void join(Stretch &stretch, const Stretch &next) {
    ChannelStatistics &found = stretch.found;
    const ChannelStatistics &other = next.found;
    found.min = std::min(found.min, other.min);
    found.max = std::max(found.max, other.max);
    found.sum += other.sum;
    found.frames += other.frames;
    found.clipped += other.clipped;
    found.leastPower = std::min(found.leastPower, other.leastPower);
    found.mostPower = std::max(found.mostPower, other.mostPower);
    found.sumOfPowers += other.sumOfPowers;
    found.windows += other.windows;
    if (stretch.last && next.first)
        addWindow(found, *stretch.last, *next.first);
    stretch.last = next.last;
}

/// Adds samples, and returns the sum of their squares.
double add(ChannelStatistics &found, const float *samples, int64_t count) {
    ChannelStatistics all = found; // a copy, which the compiler can keep in registers
    double squares = 0;
    for (const float sample : std::span(samples, size_t(count))) {
        all.min = std::min(all.min, sample);
        all.max = std::max(all.max, sample);
        all.sum += double(sample);
        all.clipped += std::abs(sample) > FullScale;
        squares += double(sample) * double(sample);
    }
    all.frames += count;
    found = all;
    return squares;
}

void addHalfWindow(Stretch &stretch, double meanSquare) {
    if (stretch.last)
        addWindow(stretch.found, *stretch.last, meanSquare);
    else
        stretch.first = meanSquare;
    stretch.last = meanSquare;
}

/// Measures a range, which must begin at the border of a half window.
std::vector<Stretch> measure(SampleReader &reader, const QMSoundSelection &range, int64_t halfWindow) {
    constexpr int64_t Block = 1 << 14; // fits into the processor's cache
    std::vector<Stretch> channels(size_t(reader.channels()));
    std::vector<double> squares(channels.size()); // the half window that isn't complete yet
    for (int64_t start = range.start(); start < range.end(); start += Block) {
        const int64_t end = std::min(start + Block, range.end());
        reader.read(start, end - start);
        for (size_t i = 0; i < channels.size(); ++i) {
            const float *samples = reader.channel(int(i)) - start;
            for (int64_t from = start, to; from < end; from = to) {
                const int64_t border = from + halfWindow - (from - range.start()) % halfWindow;
                to = std::min(border, end);
                squares[i] += add(channels[i].found, samples + from, to - from);
                if (to == border)
                    addHalfWindow(channels[i], std::exchange(squares[i], 0) / double(halfWindow));
            }
        }
    }
    return channels;
}

} // namespace

std::optional<std::vector<ChannelStatistics>> statisticsOf(const QMSoundData &data,
                                                           const QMSoundSelection &selection,
                                                           int64_t halfWindow, QMProcessing &task) {
    constexpr int64_t Part = 1 << 22; // approximately, in frames
    const QMSoundSelection range =
        selection.isEmpty() ? QMSoundSelection(0, data.length()) : selection.within(data.length());
    halfWindow = std::max<int64_t>(halfWindow, 1);
    const int64_t length = std::max<int64_t>(Part / halfWindow, 1) * halfWindow;
    std::vector<std::vector<Stretch>> parts(size_t((range.length() + length - 1) / length));
    const bool done = inParallel(int(parts.size()), task, [&](int part) {
        SampleReader reader(data, selection.mask());
        const int64_t start = range.start() + part * length;
        parts[size_t(part)] = measure(reader, {start, std::min(start + length, range.end())}, halfWindow);
    });
    if (!done || parts.empty())
        return {};
    std::vector<ChannelStatistics> found;
    for (size_t channel = 0; channel < parts[0].size(); ++channel) {
        Stretch all;
        for (const auto &part : parts)
            join(all, part[channel]);
        found.push_back(all.found);
    }
    return found;
}
