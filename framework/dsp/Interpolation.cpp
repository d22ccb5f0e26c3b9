#include "framework/dsp/Interpolation.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <initializer_list>
#include <limits>
#include <numbers>
#include <utility>
#include <vector>

static constexpr int64_t Edge = 128;     ///< frames beside the gap that are compared
static constexpr int64_t LeastEdge = 16; ///< at the ends of the sound
static constexpr int64_t Shortest = 512; ///< the least range to search, in frames, for a gap of any length
static constexpr int64_t Beside = 512;   ///< frames on each side that determine the level of the sound
static constexpr float Louder = 1.1F;    ///< a level up to this factor higher sounds the same
/// The factor by which a match may be rougher, because the few frames of the edges are smoother than other
/// sound.
static constexpr float Rougher = 1.5F;

int64_t interpolationContext(int64_t gap) { return 3 * gap + Shortest + Edge; }

namespace {

using Samples = std::span<const float>;

/// The quality of a match, where less is better: first, by how much the match is louder or rougher than the
/// sound beside the gap, then how badly it fits.
using Cost = std::pair<float, float>;

/// A passage that continues like the sound beside the gap, if it is scaled and shifted.
struct Match {
    int64_t place = 0; ///< the position of the frames for the gap
    float slope = 1;
    float offset = 0;
    Cost cost = {std::numeric_limits<float>::infinity(), 0};
};

struct Fit {
    float slope, offset, cost;
};

/// Calculates how to scale and shift a part so that it becomes like the edge. It meets the edge exactly at
/// the gap.
Fit fit(Samples part, Samples edge, size_t atGap) {
    const auto count = float(edge.size());
    float sumX = 0, sumY = 0, sumXY = 0, sumXX = 0;
    for (size_t i = 0; i < edge.size(); i++) {
        sumX += part[i];
        sumY += edge[i];
        sumXY += part[i] * edge[i];
        sumXX += part[i] * part[i];
    }
    const float spread = std::max(sumXX * count - sumX * sumX, 1e-5F);
    const float slope = std::clamp((sumXY * count - sumX * sumY) / spread, -2.0F, 2.0F);
    const float offset = edge[atGap] - part[atGap] * slope;
    float error = 0;
    for (size_t i = 0; i < edge.size(); i++) {
        const float difference = part[i] * slope + offset - edge[i];
        error += difference * difference;
    }
    const float scaling = slope * slope - 1; // prefers sound of a similar level
    return {slope, offset, (2 * scaling * scaling + 1) * error};
}

float bend(float before, float sample, float after) { return std::abs(before - 2 * sample + after); }

/// Returns the curvature of the sound at each frame, which is greatest at clicks.
std::vector<float> bendsOf(Samples sound) {
    std::vector<float> bends(sound.size());
    for (size_t i = 1; i + 1 < sound.size(); i++)
        bends[i] = bend(sound[i - 1], sound[i], sound[i + 1]);
    return bends;
}

std::vector<float> levelsOf(Samples sound) {
    std::vector<float> levels;
    for (const float sample : sound)
        levels.push_back(std::abs(sample));
    return levels;
}

/// Returns the maximum of each count consecutive values.
std::vector<float> largestOfEach(const std::vector<float> &values, int64_t count) {
    std::vector<float> result;
    std::deque<size_t> falling; // values that are larger than all behind them
    for (size_t i = 0; i < values.size(); i++) {
        while (!falling.empty() && values[falling.back()] <= values[i])
            falling.pop_back();
        falling.push_back(i);
        if (int64_t(i - falling.front()) >= count)
            falling.pop_front();
        if (int64_t(i) + 1 >= count)
            result.push_back(values[falling.front()]);
    }
    return result;
}

/// The limits for sound that is put into the gap: nothing louder or rougher than the sound beside it.
struct Limits {
    float level = 1e-6F;
    float bend = 1e-6F;

    void include(Samples beside, Samples edge) {
        for (const float each : levelsOf(beside))
            level = std::max(level, Louder * each);
        for (const float each : bendsOf(edge))
            bend = std::max(bend, Rougher * each);
    }
    /// Returns the factor by which a level or a bend exceeds the limits, or 1 if both are within them.
    float excess(float otherLevel, float otherBend) const {
        return std::max({1.0F, otherLevel / level, otherBend / bend});
    }
};

/// Searches for a match of an edge in a part of the sound. The frames for the gap follow the match, or
/// precede it.
Match match(Samples sound, Samples edge, int64_t gap, bool gapFollows, const Limits &limits) {
    const auto length = int64_t(edge.size());
    const std::vector<float> levels = largestOfEach(levelsOf(sound), gap);
    const std::vector<float> bends = largestOfEach(bendsOf(sound), gap);
    const size_t atGap = gapFollows ? edge.size() - 1 : 0;
    const float beforeIt = edge[gapFollows ? atGap - 1 : 1];
    Match best;
    for (int64_t start = 0; start + length + gap <= int64_t(sound.size()); start++) {
        const int64_t place = gapFollows ? start : start + gap;
        const auto filling = size_t(gapFollows ? place + length : start);
        const Fit found = fit(sound.subspan(size_t(place), edge.size()), edge, atGap);
        const float next = sound[size_t(gapFollows ? place + length : place - 1)];
        const float slope = std::abs(found.slope);
        const Cost cost(
            limits.excess(slope * levels[filling] + std::abs(found.offset),
                          std::max(slope * bends[filling],
                                   bend(beforeIt, edge[atGap], next * found.slope + found.offset))),
            found.cost);
        if (std::isfinite(found.cost) && cost < best.cost)
            best = {int64_t(filling), found.slope, found.offset, cost};
    }
    return best;
}

class Gap {
public:
    Gap(std::span<float> samples, int64_t start, int64_t end) :
        _samples(samples), _start(start), _end(end), _length(int64_t(samples.size())) {}

    void fill() const {
        const int64_t reach = 3 * frames() + Shortest;
        const int64_t before = std::min(_start, Edge), after = std::min(_length - _end, Edge);
        const Range earlier = {std::max<int64_t>(_start - before - reach, 0), _start - before};
        const Range later = {_end + after, std::min(_end + after + reach, _length)};
        Limits limits;
        limits.include(part({std::max<int64_t>(_start - Beside, 0), _start}),
                       part({_start - before, _start}));
        limits.include(part({_end, std::min(_end + Beside, _length)}), part({_end, _end + after}));
        const std::vector<float> left = estimate({_start - before, _start}, {earlier, later}, true, limits);
        const std::vector<float> right = estimate({_end, _end + after}, {later, earlier}, false, limits);
        for (int64_t i = 0; i < frames(); i++) {
            const auto index = size_t(i);
            const float share = left.empty() ? 0 : right.empty() ? 1 : shareOfLeft(i);
            _samples[size_t(_start + i)] =
                (share > 0 ? share * left[index] : 0) + (share < 1 ? (1 - share) * right[index] : 0);
        }
    }

private:
    struct Range {
        int64_t start, end;
        int64_t length() const { return end - start; }
    };

    int64_t frames() const { return _end - _start; }
    Samples part(const Range &range) const {
        return _samples.subspan(size_t(range.start), size_t(range.length()));
    }

    /// Returns the share of the left estimate, which falls from 1 to 0 over the gap.
    float shareOfLeft(int64_t frame) const {
        return float((1 + std::cos(std::numbers::pi * double(frame) / double(frames()))) / 2);
    }

    /// Returns the continuation of the sound at one edge, from similar passages on either side: just after
    /// the beginning of a note, nothing before it is similar.
    std::vector<float> estimate(const Range &edge, std::initializer_list<Range> searched, bool gapFollows,
                                const Limits &limits) const {
        if (edge.length() < LeastEdge)
            return {};
        Match best;
        for (const Range &range : searched) {
            Match found = match(part(range), part(edge), frames(), gapFollows, limits);
            found.place += range.start;
            if (found.cost < best.cost)
                best = found;
        }
        std::vector<float> estimate;
        for (const float sample : part({best.place, best.place + frames()}))
            estimate.push_back(sample * best.slope + best.offset);
        return estimate;
    }

    const std::span<float> _samples;
    const int64_t _start, _end;
    const int64_t _length;
};

} // namespace

bool interpolate(std::span<float> samples, int64_t gapStart, int64_t gapEnd) {
    const int64_t gap = gapEnd - gapStart;
    if (int64_t(samples.size()) - gap < interpolationContext(gap))
        return false;
    Gap(samples, gapStart, gapEnd).fill();
    return true;
}
