#include "framework/dsp/Interpolation.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

static constexpr int64_t Edge = 128;     ///< frames beside the gap that are compared
static constexpr int64_t LeastEdge = 16; ///< at the ends of the sound
static constexpr int64_t Shortest = 512; ///< frames in which to look for others like them, for any gap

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

/// Looks in a part of the sound for a match of an edge and the frames that belong into the gap, which lie
/// behind it, or before.
Match match(Samples sound, Samples edge, int64_t gap, bool gapFollows) {
    const auto length = int64_t(edge.size());
    Match best = {0, 1, 0};
    float least = std::numeric_limits<float>::infinity();
    for (int64_t start = 0; start + length + gap <= int64_t(sound.size()); start++) {
        const int64_t place = gapFollows ? start : start + gap;
        const Fit found =
            fit(sound.subspan(size_t(place), edge.size()), edge, gapFollows ? edge.size() - 1 : 0);
        if (found.cost < least) {
            least = found.cost;
            best = {gapFollows ? place + length : start, found.slope, found.offset};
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
