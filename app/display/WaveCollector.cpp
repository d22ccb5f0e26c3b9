#include "app/display/WaveCollector.h"

#include "platform/events/Threads.h"

#include <cmath>

struct WaveCollector::State {
    std::function<void()> ready;
    QMSoundData data = QMSoundData(QMSoundQuality(44100, 2, 1));
    int64_t shift = 0;
    int version = 0;  // counts changes of the data
    WaveColumns read; // the columns that were last made from samples
    int readVersion = 0;
    bool isReading = false;
    bool isWaiting = false; // askAgainSoon() will call `ready`
};

/// A single queue for all views, so that the front window needn't wait for a dozen others that read at the
/// same time.
static platform::SerialQueue &viewDataCollection() {
    static platform::SerialQueue queue;
    return queue;
}

WaveCollector::WaveCollector(const std::function<void()> &ready) : _state(std::make_shared<State>()) {
    _state->ready = ready;
}

void WaveCollector::setSound(const QMSoundData &data, int64_t shift) {
    _state->data = data;
    _state->shift = shift;
    _state->version++;
}

WaveCollector::Found WaveCollector::columns(double step, const Range &missing, const Range &visible) {
    const State &state = *_state;
    const auto [first, end] = missing;
    if (_patient || !WaveColumns::readsSamples(step)) {
        const WaveColumns columns = WaveColumns::collect(state.data, state.shift, step, first, end, _patient);
        if (!columns.complete)
            askAgainSoon();
        return {columns, columns.complete};
    }

    const bool isCurrent = state.read.step == step && state.readVersion == state.version;
    const int64_t near = (visible.second - visible.first) / 2;
    if (!isCurrent || !state.read.covers(visible.first - near, visible.second + near))
        read(step, visible.first - 2 * near, visible.second + 2 * near);
    if (isCurrent && state.read.covers(first, end))
        return {state.read.stretched(step, first, end), true};
    return {preview(step, first, end), false};
}

WaveColumns WaveCollector::samples(int64_t first, int64_t end) const {
    return WaveColumns::collect(_state->data, _state->shift, 1, first, end);
}

/// Calls `ready` in a moment, because the sound's file is still being read.
void WaveCollector::askAgainSoon() {
    if (_state->isWaiting)
        return;
    _state->isWaiting = true;
    platform::inMainAfter(0.1, [state = std::weak_ptr(_state)] {
        if (const auto self = state.lock()) {
            self->isWaiting = false;
            self->ready();
        }
    });
}

/// Returns a preview made of columns that were read for another zoom, or else of summaries.
WaveColumns WaveCollector::preview(double step, int64_t first, int64_t end) const {
    const State &state = *_state;
    const auto stretch = [&](const WaveColumns &known) { return known.stretched(step, first, end); };
    const auto range = [&](double other) {
        return std::pair(int64_t(std::floor(double(first) * step / other)),
                         int64_t(std::ceil(double(end) * step / other)));
    };
    if (const auto [from, to] = range(state.read.step); state.read.covers(from, to))
        return stretch(state.read);
    const auto [from, to] = range(QMSummary::Factor);
    return stretch(WaveColumns::collect(state.data, state.shift, QMSummary::Factor, from, to));
}

void WaveCollector::read(double step, int64_t first, int64_t end) {
    if (_state->isReading)
        return; // the view asks again after this job
    _state->isReading = true;
    const auto done = [state = std::weak_ptr(_state), version = _state->version](const WaveColumns &columns) {
        const auto self = state.lock();
        if (!self)
            return;
        self->isReading = false;
        self->read = columns;
        self->readVersion = version;
        self->ready();
    };
    viewDataCollection().async([=, data = _state->data, shift = _state->shift] {
        const WaveColumns columns = WaveColumns::collect(data, shift, step, first, end);
        platform::inMainAsync([=] { done(columns); });
    });
}
