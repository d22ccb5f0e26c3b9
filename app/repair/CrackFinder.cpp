#include "app/repair/CrackFinder.h"

#include "framework/model/SampleSearch.h"
#include "framework/services/QMProcessing.h"
#include "platform/events/Threads.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <thread>

using platform::Result;

// The search moves a window of four steps by one step at a time. The window has a part of a click if it is
// much steeper than the sound on both sides. A guard separates that sound from the window, because clicks
// ring on.

static constexpr double StepSeconds = 0.001;
static constexpr double GuardSeconds = 0.01;
static constexpr double ContextSeconds = 0.02;
static constexpr int64_t Window = 4;        ///< in steps
static constexpr int64_t AtOnce = 4096;     ///< the steps for each core
static constexpr float LeastChange = 1e-4F; ///< between two frames; smaller changes count as silence

namespace {

/// The steepness of a part of the sound: the largest first and second differences of its samples.
struct Steepness {
    float first = 0, second = 0;
};

Steepness steepest(const Steepness &a, const Steepness &b) {
    return {std::max(a.first, b.first), std::max(a.second, b.second)};
}

class Search {
public:
    Search(const QMSoundData &data, int64_t from, double sensitivity) :
        _data(data),
        _from(from),
        _first(float(5.5 * std::exp(-0.6 * sensitivity))),
        _second(float(8.5 * std::exp(-0.6 * sensitivity))) {
        const double rate = data.quality().rate();
        _step = std::max<int64_t>(int64_t(StepSeconds * rate), 1);
        _guard = std::llround(GuardSeconds * rate / double(_step));
        _context = std::llround(ContextSeconds * rate / double(_step));
    }

    int64_t place(int64_t step) const { return _from + step * _step; }
    /// The range of windows for which the sound has enough context, including the two frames before.
    int64_t begin() const { return std::max<int64_t>(((around() + 1) * _step + 1 - _from) / _step, 0); }
    int64_t end() const { return (_data.length() - _from) / _step - Window - around() + 1; }

    /// Returns for each of these steps whether its window has a part of a click.
    std::vector<bool> test(int64_t first, int64_t count) const {
        std::vector<bool> found(size_t(count), false);
        const int64_t steps = count + Window + 2 * around();
        const platform::AudioBlock samples =
            floatSamples(_data, {place(first - around()) - 2, place(first - around() + steps)});
        for (int channel = 0; channel < samples.buffers().count(); channel++)
            test(steepness(samples.buffers().samples<float>(channel), steps), found);
        return found;
    }

private:
    int64_t around() const { return _context + _guard; }

    /// Returns the steepness of each step. `samples` begins two frames before the first step.
    std::vector<Steepness> steepness(const float *samples, int64_t steps) const {
        std::vector<Steepness> all;
        for (int64_t step = 0; step < steps; step++) {
            const float *frame = samples + 2 + step * _step;
            Steepness here;
            for (int64_t i = 0; i < _step; i++) {
                const float change = frame[i] - frame[i - 1], before = frame[i - 1] - frame[i - 2];
                here = steepest(here, {std::abs(change), std::abs(change - before)});
            }
            all.push_back(here);
        }
        return all;
    }

    static std::vector<Steepness> slidingMaxima(const std::vector<Steepness> &values, int64_t width) {
        std::vector<Steepness> maxima;
        for (auto first = values.begin(); values.end() - first >= width; ++first)
            maxima.push_back(std::accumulate(first, first + width, Steepness(), steepest));
        return maxima;
    }

    void test(const std::vector<Steepness> &steps, std::vector<bool> &found) const {
        const std::vector<Steepness> windows = slidingMaxima(steps, Window),
                                     contexts = slidingMaxima(steps, _context);
        for (size_t i = 0; i < found.size(); i++) {
            const Steepness &window = windows[i + size_t(around())];
            const Steepness context = steepest(contexts[i], contexts[i + size_t(around() + Window + _guard)]);
            if (window.first > std::max(context.first * _first, LeastChange) ||
                window.second > std::max(context.second * _second, LeastChange))
                found[i] = true;
        }
    }

    const QMSoundData &_data;
    const int64_t _from;
    const float _first, _second; ///< how much steeper than its context a click is
    int64_t _step;               ///< in frames
    int64_t _guard, _context;    ///< in steps
};

} // namespace

Result<std::optional<QMSoundSelection>> findCrack(const QMSoundData &data, int64_t from, double sensitivity,
                                                  QMProcessing &task) {
    const Search search(data, from, sensitivity);
    const auto cores = int(std::thread::hardware_concurrency());
    std::optional<int64_t> start;
    for (int64_t first = search.begin(); first < search.end(); first += AtOnce * cores) {
        if (task.progressTask(double(first) / double(search.end())))
            return platform::Error::cancelled();
        std::vector<std::vector<bool>> found{size_t(cores)};
        platform::parallel(cores, [&](int core) {
            const int64_t part = first + core * AtOnce;
            found[size_t(core)] = search.test(part, std::clamp<int64_t>(search.end() - part, 0, AtOnce));
        });
        int64_t step = first;
        for (const std::vector<bool> &part : found) {
            for (const bool isClick : part) {
                if (isClick && !start)
                    start = step;
                if (!isClick && start)
                    return QMSoundSelection(search.place(*start), search.place(step - 1 + Window));
                step++;
            }
        }
    }
    return std::optional<QMSoundSelection>();
}
