/*
 * Finds the loudest frame of a selection and the next clipped frame without reading every sample.
 * Both searches cut their range into blocks, get an upper limit for each from its peaks, and look
 * at single frames just where that limit leaves a chance. The maximum is sought in the most
 * promising blocks first, clipping in the order of time.
 */
#include "app/display/SampleSearch.h"

#include "framework/services/QMProcessing.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

static constexpr int64_t blockLength = 1 << 14; ///< frames
static constexpr float fullScale = 0.9999f;     ///< as the statistics count clipping

static float magnitude(const QMPeak &peak) { return std::max(-peak.low, peak.high); }

/// At least as much as any sample there has. Summaries end at full scale, which floats may pass.
static float bound(const QMSoundData &data, const QMSoundSelection &range) {
    float largest = 0;
    for (int channel = 0; channel < data.quality().channels(); ++channel)
        if (range.channelSelected(channel))
            largest = std::max(largest, magnitude(data.peak(channel, range.start(), range.end())));
    // Infinity sorts a block that reaches full scale to the front, and tells findClipped() to read
    // it.
    return largest < fullScale ? largest : INFINITY;
}

/// Of each frame in all selected channels.
static std::vector<float> magnitudes(const QMSoundData &data, const QMSoundSelection &range) {
    const auto channels = size_t(data.quality().channels());
    // Neighbouring bounds are one frame apart, so each peak describes a single frame. Channels lie
    // side by side: in stereo, peak 5 is channel 1 of frame 2.
    std::vector<int64_t> bounds(size_t(range.length() + 1));
    std::iota(bounds.begin(), bounds.end(), range.start());
    std::vector<QMPeak> peaks(size_t(range.length()) * channels);
    data.summarise(bounds, peaks.data());

    std::vector<float> magnitudes(size_t(range.length()));
    for (size_t i = 0; i < peaks.size(); ++i)
        if (range.channelSelected(int(i % channels)))
            magnitudes[i / channels] = std::max(magnitudes[i / channels], magnitude(peaks[i]));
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
    for (int64_t start = all.start(); start < all.end(); start += blockLength) {
        const QMSoundSelection range(start, std::min(start + blockLength, all.end()), all.mask());
        blocks.push_back({range, bound(data, range)});
    }
    std::ranges::stable_sort(blocks, std::greater(), &Block::bound);

    std::optional<int64_t> best;
    float largest = 0;
    // With limits of 0.9, 0.7 and 0.5, a maximum of 0.8 in the first block ends the search. A
    // block with an equal limit is still read, as it may hold an equal frame that comes earlier.
    for (size_t i = 0; i < blocks.size() && blocks[i].bound >= largest; ++i) {
        if (task.progressTask(double(i) / double(blocks.size())))
            return {};
        const std::vector<float> found = magnitudes(data, blocks[i].range);
        const auto peak = std::ranges::max_element(found);
        const int64_t place = blocks[i].range.start() + (peak - found.begin());
        // In silence nothing exceeds 0, so the first block read has to set the result anyway.
        if (!best || *peak > largest || (*peak == largest && place < *best)) {
            best = place;
            largest = *peak;
        }
    }
    return best;
}

std::optional<int64_t> findClipped(const QMSoundData &data, int64_t place, QMProcessing &task) {
    const int64_t first = std::clamp<int64_t>(place, 0, data.length());
    bool isJoined = true; // to the place
    for (int64_t start = first; start < data.length(); start += blockLength) {
        if (task.progressTask(double(start - first) / double(data.length() - first)))
            return {};
        const QMSoundSelection range(start, std::min(start + blockLength, data.length()));
        // A finite limit rules out clipping in the whole block, so later clipping can't be joined
        // to the place.
        if (std::isfinite(bound(data, range))) {
            isJoined = false;
            continue;
        }
        const std::vector<float> found = magnitudes(data, range);
        for (size_t i = 0; i < found.size(); ++i) {
            const bool isClipped = found[i] > fullScale;
            // If just frames 100 to 102 and 110 are clipped, a search from 100 returns 110, and
            // one from 99 returns 100.
            if (isClipped && !isJoined)
                return start + int64_t(i);
            isJoined = isJoined && isClipped;
        }
    }
    return {};
}
