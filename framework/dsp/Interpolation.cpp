#include "framework/dsp/Interpolation.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>
#include <vector>

static constexpr int64_t Edge = 128;     ///< frames beside the gap that are compared
static constexpr int64_t LeastEdge = 16; ///< at the ends of the sound
static constexpr int64_t Shortest = 512; ///< frames in which to look for others like them, for any gap
static constexpr size_t Stretch = 32;    ///< frames in which any music bends somewhere
static constexpr float ClickBend = 5;

int64_t interpolationContext(int64_t gap) { return 3 * gap + Shortest + Edge; }

namespace {

using Samples = std::span<const float>;

/// Sound that goes on like that beside the gap, if it is scaled and moved.
struct Match {
    int64_t place; ///< of what belongs into the gap
    float slope;
    float offset;
};

struct Fit {
    float slope, offset, cost;
};

/// How a part becomes like the edge. At the gap it meets it exactly.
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
    const float scaling = slope * slope - 1; // sound of about the same level is better
    return {slope, offset, (2 * scaling * scaling + 1) * error};
}

/// How much the sound bends at each frame: most where it clicks.
std::vector<float> bendsOf(Samples sound) {
    std::vector<float> bends(sound.size());
    for (size_t i = 1; i + 1 < sound.size(); i++)
        bends[i] = std::abs(sound[i - 1] - 2 * sound[i] + sound[i + 1]);
    return bends;
}

/// Counts the frames before each one, and before the end, that belong to clicks: they bend much more than
/// most short stretches do anywhere.
std::vector<int> clicksBefore(Samples sound) {
    const std::vector<float> bends = bendsOf(sound);
    std::vector<float> largest;
    for (size_t i = 0; i < bends.size(); i += Stretch)
        largest.push_back(*std::max_element(bends.begin() + int64_t(i),
                                            bends.begin() + int64_t(std::min(i + Stretch, bends.size()))));
    const auto middle = largest.begin() + int64_t(largest.size() / 2);
    std::nth_element(largest.begin(), middle, largest.end());
    std::vector<int> clicks{0};
    for (const float bend : bends)
        clicks.push_back(clicks.back() + int(bend > ClickBend * *middle));
    return clicks;
}

/// Looks in a part of the sound for a match of an edge and the frames that belong into the gap, which lie
/// behind it, or before. These hold no click if that can be avoided.
Match match(Samples sound, Samples edge, int64_t gap, bool gapFollows) {
    const auto length = int64_t(edge.size());
    const std::vector<int> clicks = clicksBefore(sound);
    Match best = {0, 1, 0};
    std::pair least(true, std::numeric_limits<float>::infinity());
    for (int64_t start = 0; start + length + gap <= int64_t(sound.size()); start++) {
        const int64_t place = gapFollows ? start : start + gap;
        const Fit found =
            fit(sound.subspan(size_t(place), edge.size()), edge, gapFollows ? edge.size() - 1 : 0);
        const int64_t filling = gapFollows ? place + length : start;
        const std::pair cost(clicks[size_t(filling + gap)] > clicks[size_t(filling)], found.cost);
        if (cost < least) {
            least = cost;
            best = {filling, found.slope, found.offset};
        }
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
        const std::vector<float> left = estimate({_start - before, _start}, earlier, later, true);
        const std::vector<float> right = estimate({_end, _end + after}, later, earlier, false);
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

    /// From one to the other over the whole gap.
    float shareOfLeft(int64_t frame) const {
        return float((1 + std::cos(std::numbers::pi * double(frame) / double(frames()))) / 2);
    }

    /// What the sound at one edge leads to. Near an end of the sound, there may be more on the other side.
    std::vector<float> estimate(const Range &edge, const Range &near, const Range &far,
                                bool gapFollows) const {
        if (edge.length() < LeastEdge)
            return {};
        const Range &searched = near.length() >= far.length() ? near : far;
        const Match found = match(part(searched), part(edge), frames(), gapFollows);
        const int64_t first = searched.start + found.place;
        std::vector<float> estimate;
        for (const float sample : part({first, first + frames()}))
            estimate.push_back(sample * found.slope + found.offset);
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
