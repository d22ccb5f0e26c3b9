#include "framework/model/SampleSearch.h"

#include "framework/services/QMProcessing.h"
#include "platform/audio/SampleConversion.h"

#include <algorithm>
#include <cmath>
#include <vector>

static constexpr int64_t BlockLength = 1 << 14; ///< frames
static constexpr float FullScale = 0.9999f;     ///< the same limit as in the statistics of clipping

static float magnitude(const QMPeak &peak) { return std::max(-peak.low, peak.high); }

/// Returns a value that no sample in the range exceeds. Summaries end at full scale, but floats may be
/// higher.
static float bound(const QMSoundData &data, const QMSoundSelection &range) {
    float largest = 0;
    for (int channel = 0; channel < data.quality().channels(); ++channel)
        if (range.channelSelected(channel))
            largest = std::max(largest, magnitude(data.peak(channel, range.start(), range.end())));
    return largest < FullScale ? largest : INFINITY;
}

platform::AudioBlock floatSamples(const QMSoundData &data, const QMSoundSelection &range) {
    const QMSoundQuality &quality = data.quality();
    const platform::AudioBlock stored(quality.format(), range.length());
    platform::AudioBlock samples(quality.nativeFormat(), range.length());
    data.read(stored.buffers()[0].data, range.start(), range.length());
    platform::convertSamples(quality.format(), stored.buffers(), quality.nativeFormat(), samples.buffers(),
                             range.length());
    return samples;
}

/// Returns for each frame the largest magnitude among the selected channels.
static std::vector<float> magnitudes(const QMSoundData &data, const QMSoundSelection &range) {
    const platform::AudioBlock block = floatSamples(data, range);
    std::vector<float> magnitudes(size_t(range.length()));
    for (int channel = 0; channel < data.quality().channels(); ++channel) {
        const float *samples = block.buffers().samples<float>(channel);
        for (size_t i = 0; range.channelSelected(channel) && i < magnitudes.size(); ++i)
            magnitudes[i] = std::max(magnitudes[i], std::abs(samples[i]));
    }
    return magnitudes;
}

std::optional<int64_t> findMaximum(const QMSoundData &data, const QMSoundSelection &selection,
                                   QMProcessing &task) {
    struct Block {
        QMSoundSelection range;
        float bound;
    };
    const QMSoundSelection all = selection.within(data.length()).forChannels(data.quality().channels());
    std::vector<Block> blocks;
    for (int64_t start = all.start(); start < all.end(); start += BlockLength) {
        const QMSoundSelection range(start, std::min(start + BlockLength, all.end()), all.mask());
        blocks.push_back({range, bound(data, range)});
    }
    std::ranges::stable_sort(blocks, std::greater(), &Block::bound);

    std::optional<int64_t> best;
    float largest = 0;
    for (size_t i = 0; i < blocks.size() && blocks[i].bound >= largest; ++i) {
        if (task.progressTask(double(i) / double(blocks.size())))
            return {};
        const std::vector<float> found = magnitudes(data, blocks[i].range);
        const auto peak = std::ranges::max_element(found);
        const int64_t place = blocks[i].range.start() + (peak - found.begin());
        if (!best || *peak > largest || (*peak == largest && place < *best)) {
            best = place;
            largest = *peak;
        }
    }
    return best;
}

std::optional<int64_t> findClipped(const QMSoundData &data, int64_t place, QMProcessing &task) {
    const int64_t first = std::clamp<int64_t>(place, 0, data.length());
    bool isJoined = true; // the current frame adjoins the position without a break
    for (int64_t start = first; start < data.length(); start += BlockLength) {
        if (task.progressTask(double(start - first) / double(data.length() - first)))
            return {};
        const QMSoundSelection range(start, std::min(start + BlockLength, data.length()));
        if (std::isfinite(bound(data, range))) {
            isJoined = false;
            continue;
        }
        const std::vector<float> found = magnitudes(data, range);
        for (size_t i = 0; i < found.size(); ++i) {
            const bool isClipped = found[i] > FullScale;
            if (isClipped && !isJoined)
                return start + int64_t(i);
            isJoined = isJoined && isClipped;
        }
    }
    return {};
}

std::optional<int64_t> silentFrames(const QMSoundData &data, float level, bool atEnd, QMProcessing &task) {
    const int64_t length = data.length();
    for (int64_t silent = 0; silent < length; silent += BlockLength) {
        if (task.progressTask(double(silent) / double(length)))
            return {};
        const int64_t end = std::min(silent + BlockLength, length);
        const QMSoundSelection range =
            atEnd ? QMSoundSelection(length - end, length - silent) : QMSoundSelection(silent, end);
        if (bound(data, range) <= level)
            continue;
        std::vector<float> found = magnitudes(data, range);
        if (atEnd)
            std::ranges::reverse(found);
        const auto loud = std::ranges::find_if(found, [=](float magnitude) { return magnitude > level; });
        if (loud != found.end())
            return silent + (loud - found.begin());
    }
    return length;
}

// Silences

static constexpr int64_t Step = QMSummary::Factor;

namespace {
/// What the summaries show about the frames of a step.
enum class Loudness : char { Silent, Unsure, Loud };
} // namespace

/// Returns the loudness of each step in a range.
static std::vector<Loudness> loudness(const QMSoundData &data, const QMSoundSelection &range, float level) {
    constexpr float Precision = 2.0f / 32767; // the greatest error of summaries
    constexpr int64_t AtOnce = 4096;
    const int channels = data.quality().channels();
    const int64_t count = (range.length() + Step - 1) / Step;
    std::vector<Loudness> steps;
    steps.reserve(size_t(count));
    for (int64_t first = 0; first < count; first += AtOnce) {
        std::vector<int64_t> bounds;
        for (int64_t i = first; i <= std::min(first + AtOnce, count); ++i)
            bounds.push_back(range.start() + i * Step);
        std::vector<QMPeak> peaks((bounds.size() - 1) * size_t(channels));
        data.summarise(bounds, peaks.data());
        for (size_t i = 0; i < peaks.size(); i += size_t(channels)) {
            float largest = 0;
            for (int channel = 0; channel < channels; ++channel)
                if (range.channelSelected(channel))
                    largest = std::max(largest, magnitude(peaks[i + size_t(channel)]));
            const bool isSilent = largest <= level && largest < FullScale;
            steps.push_back(isSilent                       ? Loudness::Silent
                            : largest - Precision <= level ? Loudness::Unsure
                                                           : Loudness::Loud);
        }
    }
    return steps;
}

std::vector<int64_t> findSilences(const QMSoundData &data, const QMSoundSelection &selection,
                                  const Silence &wanted, size_t most, QMProcessing &task) {
    const QMSoundSelection range = (selection.isEmpty() ? QMSoundSelection(0, data.length(), selection.mask())
                                                        : selection.within(data.length()))
                                       .forChannels(data.quality().channels());
    const std::vector<Loudness> steps = loudness(data, range, wanted.level);
    // Only steps in which a silence may begin or end are read. Summaries may include one additional step on
    // both sides, so a silence of four steps contains one that isn't loud, and its ends are less than three
    // steps from such a step.
    std::vector<bool> holdsEnd(steps.size(), wanted.length < 4 * Step);
    for (size_t i = 0; i < steps.size(); ++i)
        for (size_t near = i - std::min<size_t>(i, 3);
             steps[i] != Loudness::Loud && near < std::min(i + 4, steps.size()); ++near)
            holdsEnd[near] = true;

    std::vector<int64_t> found;
    int64_t start = range.start(); // the beginning of the silence, after the last loud frame
    const auto soundsAt = [&](int64_t frame, int64_t end) {
        if (frame - start > wanted.length)
            found.push_back(start + (frame - start) / 2);
        start = end;
    };
    for (size_t index = 0; index < steps.size() && found.size() <= most; ++index) {
        if (index % 1024 == 0 && task.progressTask(double(index) / double(steps.size())))
            return {};
        const int64_t first = range.start() + int64_t(index) * Step;
        const int64_t last = std::min(first + Step, range.end());
        if (steps[index] == Loudness::Silent)
            continue;
        if (!holdsEnd[index]) {
            soundsAt(first, last);
            continue;
        }
        const std::vector<float> frames = magnitudes(data, {first, last, range.mask()});
        for (size_t i = 0; i < frames.size(); ++i)
            if (frames[i] > wanted.level)
                soundsAt(first + int64_t(i), first + int64_t(i) + 1);
    }
    soundsAt(range.end(), range.end());
    return found;
}

// Zero crossings

namespace {

/// The wave around one end of the selection.
class Surroundings {
public:
    static constexpr int64_t Reach = 512;

    Surroundings(const QMSoundData &data, const QMSoundSelection &selection, int64_t end) :
        _first(end - Reach),
        _samples(floatSamples(data, {end - Reach, end + Reach})),
        _isStereo(data.quality().channels() > 1),
        _channel(_isStereo && !selection.channelSelected(0) ? 1 : 0),
        _both(_isStereo && selection.channelSelected(0) && selection.channelSelected(1)) {}

    /// Returns the next crossing in a direction, -1 or 1.
    int64_t crossing(int direction) const { return _both ? ofBoth(direction) : ofOne(direction); }

private:
    float at(int64_t frame, int channel) const {
        return _samples.buffers().samples<float>(channel)[frame - _first];
    }

    int64_t ofOne(int direction) const {
        const int64_t end = _first + Reach;
        for (int64_t place = end; std::abs(place - end) < Reach - 1; place += direction)
            if (at(place - 1, _channel) <= 0 && at(place, _channel) >= 0)
                return place;
        return end;
    }

    /// Returns both channels as each ear hears them.
    std::pair<float, float> heard(int64_t frame) const {
        const double left = at(frame, 0), right = at(frame, 1);
        return {float(right + 0.4 * left), float(left + 0.4 * right)};
    }

    bool risesBehind(int64_t frame) const {
        const auto [low, lowToo] = heard(frame);
        const auto [high, highToo] = heard(frame + 4);
        return low <= 0 && lowToo <= 0 && high >= 0 && highToo >= 0;
    }

    int64_t ofBoth(int direction) const {
        const int64_t end = _first + Reach;
        const int64_t behind = direction > 0 ? 1 : 0; // the end of a selection lies behind its last frame
        int64_t quietest = end;
        float energy = 2;
        for (int64_t frame = direction > 0 ? end - 1 : end - 4; _first < frame && frame < end + Reach - 6;
             frame += direction) {
            if (risesBehind(frame))
                return frame + 2 + behind;
            const float here = at(frame, 0) * at(frame, 0) + at(frame, 1) * at(frame, 1);
            if (here < energy / 2) {
                energy = here;
                quietest = frame + behind;
            }
        }
        return quietest;
    }

    const int64_t _first;
    const platform::AudioBlock _samples;
    const bool _isStereo;
    const int _channel; ///< the only channel to search, if not both
    const bool _both;
};

} // namespace

QMSoundSelection extendedToCrossings(const QMSoundData &data, const QMSoundSelection &selection) {
    const int64_t start = Surroundings(data, selection, selection.start()).crossing(-1);
    const int64_t end = Surroundings(data, selection, selection.end()).crossing(1);
    return QMSoundSelection(start, end, selection.mask()).within(data.length());
}
