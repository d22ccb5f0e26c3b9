/*
 * Turns sound into the lowest and highest values of screen columns. collect() converts columns to
 * bounds in frames and picks a method by the zoom: below one frame per column it interpolates
 * between samples, otherwise it takes the extremes between bounds, or averages of them if the
 * user's settings ask for that. All reading goes through peaksBetween(), which also notes whether
 * samples were still unknown. Peaks are stored column by column with the lanes side by side, and a
 * peak whose low is above its high is empty.
 */
#include "app/display/WaveColumns.h"

#include "framework/model/QMDataFragment.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace {

using Peaks = std::vector<QMPeak>;

struct Collecting {
    const QMSoundData &data;
    const int lanes;
    const bool patient;
    std::atomic<bool> complete = true;
};

/// Returns the peaks between each two bounds, computed on all cores.
Peaks peaksBetween(Collecting &sound, const std::vector<int64_t> &bounds) {
    constexpr size_t Part = 512;
    const int lanes = sound.lanes;
    const size_t count = bounds.size() - 1, channels = size_t(sound.data.quality().channels());
    Peaks peaks(count * size_t(lanes));
    // Each part also needs the bound behind its last column, so neighbouring parts share one: 1000
    // columns become 0 to 511 and 512 to 999. The parts write to separate places in `peaks`, which
    // therefore needs no lock.
    platform::parallelUndisturbed(int((count + Part - 1) / Part), [&](int part) {
        const size_t from = size_t(part) * Part, to = std::min(from + Part, count);
        Peaks all((to - from) * channels);
        if (!sound.data.summarise({bounds.begin() + int64_t(from), bounds.begin() + int64_t(to) + 1},
                                  all.data(), sound.patient))
            sound.complete = false;
        for (size_t i = from; i < to; i++)
            std::copy_n(&all[(i - from) * channels], lanes, &peaks[i * size_t(lanes)]);
    });
    return peaks;
}

/// Returns the average loudness between each two bounds, as the mean of the peaks in smaller parts.
Peaks meansBetween(Collecting &sound, const std::vector<int64_t> &bounds) {
    const int lanes = sound.lanes;
    const int64_t mean = (bounds.back() - bounds.front()) / int64_t(bounds.size() - 1);
    // Each column gets the same number of parts, because the peaks are found by index below. At
    // 2048 frames per column, that's 4 parts of 512.
    const int64_t parts = std::clamp<int64_t>(mean / QMSummary::Factor, 1, 16);
    std::vector<int64_t> finer;
    for (size_t i = 0; i + 1 < bounds.size(); i++)
        for (int64_t part = 0; part < parts; part++)
            finer.push_back(bounds[i] + (bounds[i + 1] - bounds[i]) * part / parts);
    finer.push_back(bounds.back());

    const Peaks peaks = peaksBetween(sound, finer);
    Peaks means;
    for (size_t i = 0; i + 1 < bounds.size(); i++) {
        for (int lane = 0; lane < lanes; lane++) {
            QMPeak sum{0, 0};
            int count = 0;
            for (int64_t part = 0; part < parts; part++) {
                const QMPeak &peak = peaks[(i * size_t(parts) + size_t(part)) * size_t(lanes) + size_t(lane)];
                // Empty parts must not dilute the mean. If two of four are empty and the others
                // reach 0.4 and 0.6, the column gets 0.5, not 0.25.
                if (peak.low > peak.high)
                    continue;
                sum = {sum.low + peak.low, sum.high + peak.high};
                count++;
            }
            means.push_back(count ? QMPeak{sum.low / float(count), sum.high / float(count)} : QMPeak());
        }
    }
    return means;
}

/// Returns the peaks of columns that are narrower than a frame. They lie on straight lines between the
/// frames.
Peaks lineBetweenFrames(Collecting &sound, int64_t shift, double step, int64_t first, int64_t end) {
    const int lanes = sound.lanes;
    const int64_t firstFrame = int64_t(std::floor(double(first) * step)) - shift;
    // The last column ends at end * step, and addPoint() also looks at the frame behind that. If
    // it ends at 10, frames 10 and 11 are needed, and so a bound at 12.
    const int64_t endFrame = int64_t(std::ceil(double(end) * step)) - shift + 2;
    std::vector<int64_t> bounds;
    for (int64_t frame = firstFrame; frame <= endFrame; frame++)
        bounds.push_back(frame);
    const Peaks samples = peaksBetween(sound, bounds);

    Peaks peaks(size_t((end - first) * lanes));
    for (int lane = 0; lane < lanes; lane++) {
        const auto addPoint = [&](QMPeak &peak, double position) {
            const double frame = std::floor(position);
            const size_t index = size_t((int64_t(frame) - firstFrame) * lanes + lane);
            const QMPeak &before = samples[index], &after = samples[index + size_t(lanes)];
            const auto part = float(position - frame);
            // Exactly on a frame, the next one isn't needed, so the last frame still gets its
            // point.
            if (before.low > before.high || (after.low > after.high && part > 0))
                return; // the line ends at the last frame
            const float value = part > 0 ? before.low + (after.low - before.low) * part : before.low;
            peak.add({value, value});
        };
        for (int64_t column = first; column < end; column++) {
            QMPeak &peak = peaks[size_t((column - first) * lanes + lane)];
            const double from = double(column) * step - double(shift), to = from + step;
            addPoint(peak, from);
            addPoint(peak, to);
            // A frame within the column is a corner of the line. With a step of 0.4, column 2 goes
            // from 0.8 to 1.2; if frame 1 is at 1.0 between zeros, both ends give just 0.8.
            if (std::ceil(from) < to)
                addPoint(peak, std::ceil(from));
        }
    }
    return peaks;
}

/// Returns the peaks of columns. Throws a QMStorageError if samples have to be read and that fails.
Peaks peaksOf(Collecting &sound, int64_t shift, double step, int64_t first, int64_t end) {
    if (step < 1)
        return lineBetweenFrames(sound, shift, step, first, end);
    constexpr double RoundingError = 1e-3; // as in QMScrollableView::columnAt
    std::vector<int64_t> bounds(size_t(end - first + 1));
    // A product just above a whole number would be rounded up to the next frame. With a step of
    // 1.5, column 2 gives 2.9985 and so begins at frame 3.
    for (int64_t column = first; column <= end; column++)
        bounds[size_t(column - first)] = int64_t(std::ceil((double(column) - RoundingError) * step)) - shift;
    const bool showsMeans =
        !WaveColumns::readsSamples(step) && platform::UserDefaults::standard().boolean("QMAverageDisplay");
    return showsMeans ? meansBetween(sound, bounds) : peaksBetween(sound, bounds);
}

} // namespace

WaveColumns WaveColumns::collect(const QMSoundData &data, int64_t shift, double step, int64_t first,
                                 int64_t end, bool patient) {
    const int lanes = std::min(data.quality().channels(), MaxLanes);
    Collecting sound{data, lanes, patient};
    try {
        const Peaks peaks = peaksOf(sound, shift, step, first, end);
        return {step, shift, first, lanes, peaks, sound.complete};
    } catch (const QMStorageError &) {
        // `complete` stays true here, so WaveCollector doesn't keep asking for samples that can't
        // be read.
        return {step, shift, first, lanes, Peaks(size_t((end - first) * lanes))};
    }
}

WaveColumns WaveColumns::stretched(double wantedStep, int64_t from, int64_t to) const {
    WaveColumns columns{wantedStep, shift, from, lanes, Peaks(size_t((to - from) * lanes))};
    for (int64_t column = from; column < to; column++) {
        // Takes the known column under the middle of the wanted one. From a step of 512 to 128,
        // columns 0 to 3 all show column 0. From 512 to 1024, column 1 shows column 3, and column
        // 2 is left out.
        const auto source = int64_t(std::floor((double(column) + 0.5) * wantedStep / step));
        if (first <= source && source < end())
            std::copy_n(&peaks[size_t((source - first) * lanes)], lanes,
                        &columns.peaks[size_t((column - from) * lanes)]);
    }
    return columns;
}

WaveColumns WaveColumns::merged() const {
    WaveColumns one{step, shift, first, 1, Peaks(size_t(end() - first)), complete};
    for (size_t i = 0; i < peaks.size(); i++)
        one.peaks[i / size_t(lanes)].add(peaks[i]);
    return one;
}
