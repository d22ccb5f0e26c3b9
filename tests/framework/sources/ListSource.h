#pragma once

#include "framework/sources/QMAudioSource.h"

#include <algorithm>
#include <numeric>
#include <vector>

/// Delivers given samples as interleaved floats.
class ListSource : public QMAudioSource {
public:
    explicit ListSource(std::vector<float> samples, int channels = 1, double rate = 44100) :
        _samples(std::move(samples)), _format(platform::StreamDescription::interleaved(rate, channels, 32)) {}

    // Tests set these for special cases.
    int64_t mostAtOnce = 1 << 30;
    std::optional<platform::Error> failure; ///< reported in place of the normal end
    bool live = false;                      ///< more samples may be added later
    int started = 0;                        ///< calls of start() less those of stop()

    void add(const std::vector<float> &samples) {
        _samples.insert(_samples.end(), samples.begin(), samples.end());
    }

    platform::StreamDescription format() const override { return _format; }
    void start() override {
        _pos = 0;
        started++;
    }
    void stop() override { started--; }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        frames = std::min({frames, mostAtOnce, approximateFrames() - _pos});
        std::copy_n(_samples.begin() + _pos * _format.channels, frames * _format.channels,
                    buffers.samples<float>(0));
        _pos += frames;
        return frames > 0;
    }
    std::optional<platform::Error> error() const override {
        return _pos == approximateFrames() ? failure : std::nullopt;
    }
    bool moreToCome() const override { return live; }
    int64_t approximateFrames() const override { return int64_t(_samples.size()) / _format.channels; }
    double approximatePos() const override { return double(_pos) / double(approximateFrames()); }
    int64_t currentPos() const override { return _pos; }
    void jumpTo(int64_t position) override { _pos = position; }

private:
    std::vector<float> _samples;
    const platform::StreamDescription _format;
    int64_t _pos = 0;
};

/// Returns a source that counts from one number to another.
inline std::shared_ptr<ListSource> counting(int from, int to) {
    std::vector<float> samples(size_t(to - from));
    std::iota(samples.begin(), samples.end(), float(from));
    return std::make_shared<ListSource>(samples);
}
