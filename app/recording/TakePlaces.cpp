#include "app/recording/TakePlaces.h"

#include <algorithm>
#include <cmath>

static constexpr double Jump = 64; ///< frames; clocks differ by less from one measurement to the next
static constexpr int FewMeasurements = 4;

void TakePlaces::note(int part, int64_t frame, double shift) {
    if (!_runs.empty() && _runs.back().part == part && std::abs(_runs.back().last - shift) < Jump) {
        Run &run = _runs.back();
        run.last = shift;
        run.sum += shift;
        run.count++;
        return;
    }
    // A clock that only slipped, as they do in the beginning, says nothing.
    if (!_runs.empty() && _runs.back().part == part && _runs.back().count < FewMeasurements) {
        frame = _runs.back().start;
        _runs.pop_back();
    }
    _runs.push_back({part, frame, shift, shift});
}

auto TakePlaces::stretches(int64_t length, const std::vector<int64_t> &joints) const -> std::vector<Stretch> {
    std::vector<Stretch> stretches;
    int64_t start = 0, place = _begin; // of the part on the timeline
    for (int part = 0; part <= int(joints.size()); part++) {
        const int64_t end = part < int(joints.size()) ? joints[size_t(part)] : length;
        const size_t first = stretches.size();
        for (const Run &run : _runs) {
            if (run.part != part)
                continue;
            const int64_t shift = std::llround(run.sum / run.count);
            if (stretches.size() > first)
                stretches.back().end = std::max(run.start, stretches.back().start);
            const int64_t from = stretches.size() > first ? run.start : std::max(start, place - shift);
            stretches.push_back({std::min(from, end), end, shift});
        }
        if (stretches.size() == first) // nobody played, or it was too short
            stretches.push_back({start, end, place - start});
        start = end;
        place = std::max(_begin, end + stretches.back().shift);
    }
    return stretches;
}

QMSoundData laidOut(const QMSoundData &recorded, const std::vector<TakePlaces::Stretch> &stretches,
                    int64_t begin) {
    QMSoundData sound(recorded.quality());
    for (const auto &[start, end, shift] : stretches) {
        if (start >= end)
            continue;
        const int64_t place = std::max<int64_t>(start + shift - begin, 0), missing = place - sound.length();
        if (missing > 0)
            sound = sound.joined(QMSoundData::silence(recorded.quality(), missing));
        sound = sound.part(0, place).joined(recorded.part(start, end));
    }
    return sound;
}

int64_t placeOf(int64_t frame, const std::vector<TakePlaces::Stretch> &stretches) {
    for (const TakePlaces::Stretch &stretch : stretches)
        if (frame <= stretch.end)
            return std::max(frame, stretch.start) + stretch.shift;
    return stretches.back().end + stretches.back().shift;
}
