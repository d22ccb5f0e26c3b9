#include "framework/model/SoundLevels.h"

#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"
#include "framework/services/QMProcessing.h"
#include "platform/audio/SampleConversion.h"
#include "platform/base/Errors.h"
#include "platform/events/Threads.h"

#include <atomic>
#include <cmath>
#include <limits>
#include <numeric>
#include <queue>

using platform::Error;
using platform::Result;
using platform::StreamDescription;

namespace {

/// A part of a range, with an upper limit for its samples.
struct Stretch {
    int64_t from, to;
    double most;
    bool operator<(const Stretch &other) const { return most < other.most; }
};

/// Finds the peak of a channel. It reads samples only where the summaries show that the peak may be.
class PeakSearch {
public:
    PeakSearch(const QMSoundData &data, int channel) :
        _data(data), _channel(channel), _samples(size_t(Least * data.quality().sample())) {}

    /// Returns no value if the task was cancelled.
    std::optional<double> find(const QMSoundSelection &range, const QMProcessing &task) {
        double peak = 0;
        add(range.start(), range.end());
        while (!_stretches.empty() && _stretches.top().most > peak) {
            const auto [from, to, most] = _stretches.top();
            _stretches.pop();
            if (task.cancelled())
                return {};
            if (to - from <= Least)
                peak = std::max(peak, measured(from, to));
            else
                for (int64_t i = 0; i < Parts; i++)
                    add(from + (to - from) * i / Parts, from + (to - from) * (i + 1) / Parts);
        }
        return peak;
    }

private:
    static constexpr int64_t Least = 4096; ///< frames that are read at a time
    static constexpr int64_t Parts = 8;

    static double levelOf(const QMPeak &peak) { return std::max(-double(peak.low), double(peak.high)); }

    /// Summaries have 16 bits. They are exact for 16-bit samples, except that the lowest value counts as the
    /// next one. Other samples are rounded up, and floats may exceed full scale.
    void add(int64_t from, int64_t to) {
        const int bytes = _data.quality().bytes();
        double most = levelOf(_data.peak(_channel, from, to));
        if (most >= 1)
            most = bytes == 4 ? std::numeric_limits<double>::infinity() : 1;
        else if (bytes == 2)
            most = std::round(most * 32767) / 32768;
        _stretches.push({from, to, most});
    }

    double measured(int64_t from, int64_t to) {
        std::array<QMPeak, platform::AudioBuffers::Most> peaks;
        _data.read(_samples.data(), from, to - from);
        QMSummary::findPeaks(_data.quality(), _samples.data(), to - from, peaks.data());
        return levelOf(peaks[size_t(_channel)]);
    }

    const QMSoundData &_data;
    const int _channel;
    std::vector<std::byte> _samples;
    std::priority_queue<Stretch> _stretches; ///< the loudest first
};

double energyOf(const float *samples, int64_t frames) {
    std::array<double, 8> sums = {}; // several sums, which is faster
    for (int64_t i = 0; i < frames; i++)
        sums[size_t(i % 8)] += double(samples[i]) * samples[i];
    return std::accumulate(sums.begin(), sums.end(), 0.0);
}

/// The energy of a sound in steps of 100 ms, for each channel.
class Energies {
public:
    Energies(const QMSoundData &data, const QMSoundSelection &range) :
        _data(data),
        _range(range),
        _step(std::max<int64_t>(int64_t(data.quality().rate() / 10), 1)),
        _steps((range.length() + _step - 1) / _step),
        _sums(size_t(_steps * data.quality().channels())) {}

    /// Returns false if the task was cancelled.
    bool measure(QMProcessing &task) {
        const int64_t parts = (_steps + StepsAtOnce - 1) / StepsAtOnce;
        std::atomic<bool> cancelled = false;
        platform::parallel(int(parts), [&](int part) {
            cancelled = cancelled || task.progressTask(double(part) / double(parts));
            if (!cancelled)
                measure(part * StepsAtOnce, std::min((part + 1) * StepsAtOnce, _steps));
        });
        return !cancelled;
    }

    /// Returns the mean of the loudest two consecutive steps.
    double loudest(int channel) const {
        double loudest = _steps == 1 ? sum(0, channel) / double(frames(0)) : 0;
        for (int64_t step = 1; step < _steps; step++)
            loudest = std::max(loudest, (sum(step - 1, channel) + sum(step, channel)) /
                                            double(frames(step - 1) + frames(step)));
        return loudest;
    }

private:
    static constexpr int64_t StepsAtOnce = 100;

    int64_t frames(int64_t step) const { return std::min(_step, _range.length() - step * _step); }
    double sum(int64_t step, int channel) const {
        return _sums[size_t(step * _data.quality().channels() + channel)];
    }

    void measure(int64_t from, int64_t to) {
        const QMSoundQuality quality = _data.quality();
        const platform::AudioBlock read(quality.format(), _step), floats(quality.nativeFormat(), _step);
        for (int64_t step = from; step < to; step++) {
            _data.read(read.buffers()[0].data, _range.start() + step * _step, frames(step));
            convertSamples(quality.format(), read.buffers(), quality.nativeFormat(), floats.buffers(),
                           frames(step));
            for (int channel = 0; channel < quality.channels(); channel++) {
                _sums[size_t(step * quality.channels() + channel)] =
                    energyOf(floats.buffers().samples<float>(channel), frames(step));
            }
        }
    }

    const QMSoundData &_data;
    const QMSoundSelection _range;
    const int64_t _step; ///< in frames
    const int64_t _steps;
    std::vector<double> _sums;
};

} // namespace

Result<std::vector<double>> peakLevels(const QMSoundData &data, const QMSoundSelection &range,
                                       QMProcessing &task) try {
    std::vector<double> peaks;
    for (int channel = 0; channel < data.quality().channels(); channel++) {
        if (!range.channelSelected(channel))
            continue;
        const std::optional<double> peak = PeakSearch(data, channel).find(range, task);
        if (!peak)
            return Error::cancelled();
        peaks.push_back(*peak);
    }
    return peaks;
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

Result<std::vector<double>> loudestPowers(const QMSoundData &data, const QMSoundSelection &range,
                                          QMProcessing &task) try {
    Energies energies(data, range);
    if (!energies.measure(task))
        return Error::cancelled();
    std::vector<double> powers;
    for (int channel = 0; channel < data.quality().channels(); channel++)
        if (range.channelSelected(channel))
            powers.push_back(std::sqrt(energies.loudest(channel)));
    return powers;
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}
