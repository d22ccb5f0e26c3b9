#include "app/generators/QMNoiseGenerators.h"

#include "framework/dsp/Gauss.h"

#include <QRandomGenerator>
#include <algorithm>
#include <cmath>

static constexpr int64_t BlockFrames = 4096;

QMWhiteGenerator::QMWhiteGenerator(int64_t length, double deviation) :
    QMSoundGenerator(length), _deviation(deviation), _seed(QRandomGenerator::global()->generate64()) {}

void QMWhiteGenerator::start() {
    QMSoundGenerator::start();
    _number = -1;
}

void QMWhiteGenerator::makeBlock(int64_t number, int channels) {
    _number = number;
    _block.resize(size_t(BlockFrames * channels));
    // The seeds are far apart in the random sequence, so that blocks have nothing in common.
    Gauss gauss((_seed + uint64_t(number)) * 0xD1342543DE82EF95);
    for (float &sample : _block)
        sample = float(_deviation) * gauss.next();
}

void QMWhiteGenerator::generate(float *samples, int channels, int64_t frames) {
    for (int64_t done = 0, count = 0; done < frames; done += count) {
        const int64_t position = currentPos() + done, place = position % BlockFrames;
        if (position / BlockFrames != _number)
            makeBlock(position / BlockFrames, channels);
        count = std::min(frames - done, BlockFrames - place);
        std::copy_n(&_block[size_t(place * channels)], count * channels, samples + done * channels);
    }
}

void QMPinkGenerator::start() {
    QMWhiteGenerator::start();
    _state.assign(format().channels, {});
}

/// Filters white noise with six poles, each one or two octaves from the next. Together they fall evenly.
void QMPinkGenerator::generate(float *samples, int channels, int64_t frames) {
    static constexpr std::array<double, 6> Feedback = {0.99886, 0.99332, 0.969, 0.8665, 0.55, -0.7616};
    static constexpr std::array<double, 6> Input = {0.0555179, 0.0750759, 0.153852,
                                                    0.3104856, 0.5329522, -0.016898};
    QMWhiteGenerator::generate(samples, channels, frames);
    for (int channel = 0; channel < channels; channel++) {
        std::array<double, 7> state = _state[size_t(channel)];
        for (float *sample = samples + channel; sample < samples + frames * channels; sample += channels) {
            const double white = *sample * 0.5;
            double pink = 0.5362 * white + state[6];
            for (size_t i = 0; i < Feedback.size(); i++)
                pink += state[i] = Feedback[i] * state[i] + Input[i] * white;
            state[6] = 0.115926 * white;
            *sample = float(pink);
        }
        _state[size_t(channel)] = state;
    }
}

void QMBrownGenerator::start() {
    QMWhiteGenerator::start();
    _state.assign(format().channels, 0);
}

/// Sums up white noise. Old samples are forgotten, so that the sum stays near 0 and has the same deviation as
/// the white noise.
void QMBrownGenerator::generate(float *samples, int channels, int64_t frames) {
    constexpr double Memory = 0.05; // in seconds
    const double kept = std::exp(-1 / (Memory * format().rate)), added = std::sqrt(1 - kept * kept);
    QMWhiteGenerator::generate(samples, channels, frames);
    for (int channel = 0; channel < channels; channel++) {
        double &state = _state[size_t(channel)];
        for (float *sample = samples + channel; sample < samples + frames * channels; sample += channels)
            *sample = float(state = kept * state + added * *sample);
    }
}
