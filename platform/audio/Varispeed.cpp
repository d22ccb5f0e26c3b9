#include "platform/audio/Varispeed.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace platform {

/// The value at a position between samples is a weighted sum of the samples around it. The weights are a sine
/// that fades out after this many zero crossings on each side, which leaves errors of about -90 dB.
static constexpr int Crossings = 32;
static constexpr int Steps = 512; // table entries between two crossings
static constexpr int64_t MostReach = Crossings * int64_t(Varispeed::MostSpeed);
static constexpr int64_t Room = 8 * MostReach;

static std::vector<float> makeWeights() {
    constexpr double Steepness = 9;
    std::vector<float> weights(Crossings * Steps + 2);
    for (size_t i = 0; i < Crossings * Steps; i++) {
        const double x = double(i) / Steps, angle = std::numbers::pi * x, edge = x / Crossings;
        const double window =
            std::cyl_bessel_i(0, Steepness * std::sqrt(1 - edge * edge)) / std::cyl_bessel_i(0, Steepness);
        weights[i] = i % Steps == 0 ? float(i == 0) : float(std::sin(angle) / angle * window);
    }
    return weights;
}

/// Returns the weight for a distance in crossings.
static float weightAt(double distance) {
    static const std::vector<float> weights = makeWeights();
    const double place = std::min(std::abs(distance), double(Crossings)) * Steps;
    const auto index = size_t(place);
    return weights[index] + float(place - double(index)) * (weights[index + 1] - weights[index]);
}

Varispeed::Varispeed(int channels, Source source) :
    _source(std::move(source)),
    _frames(StreamDescription::native(0, channels), Room),
    _count(MostReach),
    _at(double(MostReach)) {
    weightAt(0); // creates the table
}

/// Returns the number of frames on each side that contribute to an output frame.
static int64_t reachAt(double speed) { return int64_t(std::ceil(Crossings * std::max(speed, 1.0))); }

int64_t Varispeed::process(const AudioBuffers &to, int64_t frames, double speed) {
    speed = std::clamp(speed, 1 / MostSpeed, MostSpeed);
    int64_t done = 0;
    while (done < frames) {
        const bool same = speed == 1 && _at == std::floor(_at);
        const int64_t ready = _count - int64_t(_at) - (same ? 0 : reachAt(speed));
        if (ready <= 0) {
            if (!fill())
                break;
        } else if (same) {
            const int64_t count = std::min(ready, frames - done);
            copy(to, done, count);
            done += count;
        } else {
            interpolate(to, done++, speed);
        }
    }
    return done;
}

void Varispeed::copy(const AudioBuffers &to, int64_t frame, int64_t count) {
    constexpr int64_t Sample = sizeof(float);
    to.after(frame * Sample).copyFrom(_frames.buffers().after(int64_t(_at) * Sample), count * Sample);
    _at += double(count);
}

bool Varispeed::fill() {
    if (_count + Block > Room) {
        const int64_t done = int64_t(_at) - MostReach;
        for (int channel = 0; channel < _frames.buffers().count(); channel++) {
            float *samples = _frames.buffers().samples<float>(channel);
            std::copy(samples + done, samples + _count, samples);
        }
        _count -= done;
        _at -= double(done);
    }
    const int64_t filled = _source(_frames.buffers().after(_count * int64_t(sizeof(float))), Block);
    _count += filled;
    return filled > 0;
}

void Varispeed::interpolate(const AudioBuffers &to, int64_t frame, double speed) {
    const int64_t reach = reachAt(speed), first = int64_t(_at) - reach + 1;
    const double scale = 1 / std::max(speed, 1.0); // removes frequencies that the new rate can't represent
    std::array<float, 2 * MostReach> weights;
    for (int64_t i = 0; i < 2 * reach; i++)
        weights[size_t(i)] = float(scale) * weightAt((double(first + i) - _at) * scale);
    for (int channel = 0; channel < to.count(); channel++) {
        const float *samples = _frames.buffers().samples<float>(channel) + first;
        float sum = 0;
        for (int64_t i = 0; i < 2 * reach; i++)
            sum += weights[size_t(i)] * samples[i];
        to.samples<float>(channel)[frame] = sum;
    }
    _at += speed;
}

} // namespace platform
