#include "app/recording/TakeWriter.h"

#include "framework/inputs/LiveLevels.h"
#include "platform/events/CrashStack.h"
#include "platform/events/Threads.h"

#include <algorithm>

using platform::AudioBuffers;

static constexpr int64_t MostFrames = 4096;

TakeWriter::TakeWriter(std::shared_ptr<QMRecorderSource> source, int64_t kept, Listener listener) :
    _source(std::move(source)),
    _listener(std::move(listener)),
    _kept(int(_source->format().channels), kept),
    _thread([this] { run(); }) {}

/// Runs the thread. An error ends the take, but nothing else.
void TakeWriter::run() {
    const platform::CrashStack stack;
    _source->start();
    const platform::AudioBlock block(_source->format(), MostFrames);
    for (bool isLast = false; !isLast;) {
        isLast = !_source->moreToCome();
        try {
            int64_t frames = block.frames();
            _isFed = _source->retrieveData(block.buffers(), frames) && frames > 0;
            receive(block.buffers(), _isFed ? frames : 0);
        } catch (...) {
            platform::reportException();
            end();
        }
    }
    _source->stop();
    end();
}

void TakeWriter::obey(const Order &order) {
    const std::lock_guard lock(_mutex);
    _orders.push_back(order);
}

/// Returns the next order that is due within these frames. While no frames arrive, the orders wait for
/// theirs, unless one of them ends the take.
std::optional<TakeWriter::Order> TakeWriter::nextOrder(int64_t frames) {
    const std::lock_guard lock(_mutex);
    if (_orders.empty() || (frames > 0 && _orders.front().frame >= _position + frames))
        return {};
    const bool ends = std::ranges::find(_orders, Order::End, &Order::what) != _orders.end();
    if (frames == 0 && !ends && _source->moreToCome())
        return {};
    const Order order = _orders.front();
    _orders.pop_front();
    return order;
}

void TakeWriter::receive(AudioBuffers channels, int64_t frames) {
    while (const std::optional<Order> order = nextOrder(frames)) {
        const int64_t before = std::clamp<int64_t>(order->frame - _position, 0, frames);
        keep(channels, before);
        channels = channels.after(before * int64_t(sizeof(float)));
        frames -= before;
        follow(*order);
    }
    keep(channels, frames);
}

void TakeWriter::follow(const Order &order) {
    switch (order.what) {
    case Order::Begin:
        _current = order;
        _isWaiting = order.startPeak > 0;
        if (!_isWaiting)
            begin();
        break;
    case Order::Pause:
    case Order::GoOn:
        _isPaused = order.what == Order::Pause;
        if (_current && !_isPaused)
            _current->take->noteJoint();
        break;
    case Order::End:
        end();
    }
    noteLocation();
}

/// Writes frames into the take, or keeps them for the beginning of the next one.
void TakeWriter::keep(const AudioBuffers &channels, int64_t frames) {
    if (frames == 0)
        return;
    const float peak = highestSample(channels, frames);
    if (_isWaiting && peak > _current->startPeak)
        begin();
    if (!_current || _isWaiting)
        keepForLead(channels, frames);
    else if (!_isPaused && write(channels, frames))
        endAfterSilence(frames, peak);
    _position += frames;
}

void TakeWriter::keepAtMost(int64_t frames) { _kept.drop(std::max<int64_t>(_kept.count() - frames, 0)); }

void TakeWriter::keepForLead(const AudioBuffers &channels, int64_t frames) {
    keepAtMost(_kept.capacity() - frames);
    _kept.write(channels, frames);
}

void TakeWriter::begin() {
    _isWaiting = _isPaused = false;
    _silence = 0;
    keepAtMost(_current->lead);
    _shift = _kept.count() - _position; // the take gets the kept frames first
    _listener.began(_current->take);
    const platform::AudioBlock block(_source->format(), MostFrames);
    while (const int64_t frames = _kept.read(block.buffers(), block.frames()))
        if (!write(block.buffers(), frames))
            return;
    noteLocation();
}

/// Returns false if the frames can't be stored, which ends the take.
bool TakeWriter::write(const AudioBuffers &channels, int64_t frames) {
    const platform::Result<> added = _current->take->append(channels, frames);
    if (!added)
        end(added.error());
    return bool(added);
}

/// Ends the take after enough silence. Silence before the beginning of the take doesn't count.
void TakeWriter::endAfterSilence(int64_t frames, float peak) {
    _silence = peak > _current->silentPeak ? 0 : _silence + frames;
    if (_current->silentFrames > 0 && _silence > _current->silentFrames)
        end();
}

void TakeWriter::end(const std::optional<platform::Error> &error) {
    if (!_current)
        return;
    const std::shared_ptr<Take> take = std::exchange(_current, {})->take;
    _isWaiting = false;
    _kept.flush();
    noteLocation();
    take->finish();
    _listener.ended(take, error);
}

void TakeWriter::noteLocation() {
    const bool grows = _current && !_isWaiting && !_isPaused;
    _shift = grows ? _current->take->length() - _position : None;
}

std::optional<int64_t> TakeWriter::locationOf(int64_t frame) const {
    const int64_t shift = _shift;
    if (shift == None)
        return {};
    return frame + shift;
}
