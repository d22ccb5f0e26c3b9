#include "app/recording/TakePlaces.h"

#include "framework/model/QMSound.h"

#include <algorithm>

static constexpr double Jump = 64; ///< in frames; between two measurements, clocks differ by less
static constexpr double Slip = 48; ///< in frames; the greatest error that a stretch may have at its ends
static constexpr double MostDrift = 0.0005; ///< the difference between real clocks is smaller
static constexpr int FewMeasurements = 4;

void TakePlaces::Run::add(int64_t frame, double shift) {
    const double x = double(frame - start), y = shift - first;
    end = frame;
    last = shift;
    frames += x;
    shifts += y;
    squares += x * x;
    products += x * y;
    count++;
}

/// Returns the drift, or 0 if it is inaudible, so that the samples can stay as they were recorded.
double TakePlaces::Run::drift() const {
    const double spread = squares - frames * frames / count;
    const double drift = spread > 0 ? (products - frames * shifts / count) / spread : 0;
    const bool isHeard = std::abs(drift) * double(end - start) >= Slip;
    return isHeard && std::abs(drift) < MostDrift ? drift : 0;
}

double TakePlaces::Run::shiftAt(int64_t frame) const {
    return first + shifts / count + drift() * (double(frame - start) - frames / count);
}

void TakePlaces::note(int part, int64_t frame, double shift) {
    if (!_runs.empty() && _runs.back().part == part && std::abs(_runs.back().last - shift) < Jump)
        return _runs.back().add(frame, shift);
    // A run with only a few measurements is ignored: clocks slip like this at the beginning.
    int64_t start = frame;
    if (!_runs.empty() && _runs.back().part == part && _runs.back().count < FewMeasurements) {
        start = _runs.back().start;
        _runs.pop_back();
    }
    _runs.push_back({.part = part, .start = start, .end = frame, .last = shift, .first = shift});
    _runs.back().add(frame, shift);
}

auto TakePlaces::stretches(int64_t length, const std::vector<int64_t> &joints) const -> std::vector<Stretch> {
    std::vector<Stretch> stretches;
    int64_t start = 0, place = _begin; // the position of the part on the timeline
    for (int part = 0; part <= int(joints.size()); part++) {
        const int64_t end = part < int(joints.size()) ? joints[size_t(part)] : length;
        const size_t first = stretches.size();
        for (const Run &run : _runs) {
            if (run.part != part)
                continue;
            if (stretches.size() > first)
                stretches.back().end = std::max(run.start, stretches.back().start);
            const int64_t heard = place - std::llround(run.shiftAt(start));
            const int64_t from = std::min(stretches.size() > first ? run.start : std::max(start, heard), end);
            stretches.push_back({from, end, std::llround(run.shiftAt(from)), run.drift()});
        }
        if (stretches.size() == first) // no tracks were heard, or for too short a time
            stretches.push_back({start, end, place - start});
        start = end;
        place = std::max(_begin, stretches.back().placeOf(end));
    }
    return stretches;
}

/// Changes the length of the sound to match the timeline. If that fails, returns the sound as it is.
static QMSoundData withoutDrift(const QMSoundData &sound, double drift, QMProcessing *task) {
    if (drift == 0)
        return sound;
    const QMSoundQuality quality = sound.quality();
    const auto played = QMSound::soundWithData(sound.withRate(quality.rate() / (1 + drift)));
    const auto changed = played->convertToQuality(quality, task);
    return changed ? (*changed)->data() : sound;
}

QMSoundData laidOut(const QMSoundData &recorded, const std::vector<TakePlaces::Stretch> &stretches,
                    int64_t begin, QMProcessing *task) {
    QMSoundData sound(recorded.quality());
    for (const TakePlaces::Stretch &stretch : stretches) {
        if (stretch.start >= stretch.end)
            continue;
        const int64_t place = std::max<int64_t>(stretch.start + stretch.shift - begin, 0);
        const int64_t missing = place - sound.length();
        if (missing > 0)
            sound = sound.joined(QMSoundData::silence(recorded.quality(), missing));
        sound = sound.part(0, place).joined(
            withoutDrift(recorded.part(stretch.start, stretch.end), stretch.drift, task));
    }
    return sound;
}

int64_t placeOf(int64_t frame, const std::vector<TakePlaces::Stretch> &stretches) {
    for (const TakePlaces::Stretch &stretch : stretches)
        if (frame <= stretch.end)
            return stretch.placeOf(std::max(frame, stretch.start));
    return stretches.back().placeOf(stretches.back().end);
}
