#pragma once

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <vector>

/// Returns a sound with interleaved samples, which are 16-bit integers or floats.
template <class Sample>
QMSoundData dataOf(const std::vector<Sample> &samples, int channels = 1, double rate = 44100) {
    return QMSoundData::store(QMSoundQuality(rate, sizeof(Sample), channels), samples.data(),
                              int64_t(samples.size()) / channels);
}

/// Returns a sound in which all samples have the same value.
inline QMSoundData steady(int16_t value, int64_t frames, int channels = 1) {
    return dataOf(std::vector(size_t(frames * channels), value), channels);
}

inline std::shared_ptr<QMTrack> trackOf(const QMSoundData &data) {
    return QMTrack::trackForSound(QMSound::soundWithData(data));
}

/// Returns all interleaved samples of a sound with 16-bit integers.
inline std::vector<int16_t> samplesOf(const QMSoundData &data) {
    std::vector<int16_t> samples(size_t(data.length() * data.quality().channels()));
    data.read(samples.data(), 0, data.length());
    return samples;
}

inline std::vector<int16_t> samplesOf(const QMTrack &track) { return samplesOf(track.sound()->data()); }
