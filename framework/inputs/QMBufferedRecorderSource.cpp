/*
 * Hands sound from a pushing thread to a LiveSound for the puller and, with play-through, to the
 * feed of a monitor. Control methods replace these receivers and publish them as a pair, which
 * pushData() reads for each turn. The puller keeps its own pointer, taken in start(), so it can
 * finish an earlier sound after a new one has been set.
 */
#include "framework/inputs/QMBufferedRecorderSource.h"

#include "framework/inputs/InputMonitor.h"

#include <algorithm>

using platform::AudioBuffers;
using platform::Result;
using platform::StreamDescription;

QMBufferedRecorderSource::QMBufferedRecorderSource(double reserve) :
    _channels(channelsOf(_configuration)),
    _mix(StreamDescription::native(0, channelsOf(Surround)), platform::AudioTurn::MostFrames),
    _reserve(reserve),
    _listeners(std::make_unique<const Listeners>()) {}

QMBufferedRecorderSource::~QMBufferedRecorderSource() = default;

StreamDescription QMBufferedRecorderSource::format() const {
    const std::lock_guard lock(_mutex);
    return _sound ? _sound->format() : StreamDescription::native(_interRate, channelsOf(_configuration));
}

/// Null if there is no sound in the present format.
void QMBufferedRecorderSource::setSound(const Sound &sound) {
    // The puller may still hold the earlier sound. Closing it lets the puller take the rest and
    // then find the end.
    if (_sound)
        _sound->close();
    {
        const std::lock_guard lock(_mutex);
        _sound = sound;
    }
    publish();
}

void QMBufferedRecorderSource::publish() {
    _listeners.publish(
        std::make_unique<const Listeners>(Listeners{_sound, _monitor ? _monitor->feed() : nullptr}));
}

QMBufferedRecorderSource::Sound QMBufferedRecorderSource::makeSound() const {
    return std::make_shared<LiveSound>(_interRate, channelsOf(_configuration), _waits);
}

// When streaming has stopped, this drops the closed sound, and format() then follows the
// configuration and rate.
void QMBufferedRecorderSource::beginAnew() { setSound(isStreaming() ? makeSound() : nullptr); }

void QMBufferedRecorderSource::setConfiguration(int configuration) {
    _configuration = std::clamp<int>(configuration, Mono, Surround);
    _channels = channelsOf(_configuration);
    beginAnew();
    // The feed of a monitor has a fixed number of channels, so a new monitor is needed. If it
    // can't be opened, the source still goes on.
    if (_monitor)
        (void)openMonitor();
}

void QMBufferedRecorderSource::setInterRate(double rate) {
    _interRate = rate;
    beginAnew();
}

Result<> QMBufferedRecorderSource::setRunningState(bool running) {
    // A request to stop has no effect during streaming. stopStreaming() therefore closes the sound
    // first, which makes isStreaming() false.
    if (running == _isRunning || (!running && isStreaming()))
        return {};
    _isRunning = running;
    if (!running) {
        stopPushing();
        closeMonitor();
        return {};
    }
    if (_playsThrough)
        (void)openMonitor(); // recording works without the monitor, too
    return startPushing();
}

Result<> QMBufferedRecorderSource::startStreaming() {
    // Set before the pushing starts, so that the first turn already has a receiver. A sound that
    // is still open is kept.
    if (!isStreaming())
        setSound(makeSound());
    return setRunningState(true);
}

void QMBufferedRecorderSource::stopStreaming() {
    // The sound is closed but not dropped, so frameAt() and lostFrames() still answer for it.
    if (_sound)
        _sound->close();
    (void)setRunningState(false); // stopping can't fail
}

void QMBufferedRecorderSource::start() {
    const std::lock_guard lock(_mutex);
    _pulled = _sound;
}

/// A caller that has asked for the format after it had changed can't take the earlier sound, so that sound
/// ends here.
bool QMBufferedRecorderSource::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    if (_pulled && int(_pulled->format().channels) != buffers.count())
        _pulled.reset();
    if (_pulled)
        return _pulled->pull(buffers, frames);
    frames = 0;
    return false;
}

bool QMBufferedRecorderSource::moreToCome() const { return _pulled && _pulled->moreToCome(); }

std::optional<int64_t> QMBufferedRecorderSource::frameAt(platform::AudioTime time) const {
    return _sound ? _sound->frameAt(time) : std::nullopt;
}

int64_t QMBufferedRecorderSource::lostFrames() const { return _sound ? _sound->lostFrames() : 0; }

void QMBufferedRecorderSource::pushData(const AudioBuffers &channels, const platform::AudioTurn &turn) {
    _levels.measure(channels, turn);
    _listeners.read([&](const Listeners &listeners) {
        const auto &[sound, monitor] = listeners;
        // After a change of the configuration, turns with the former number of channels may still
        // arrive. A receiver with another number skips them, though the levels include them.
        if (sound && int(sound->format().channels) == channels.count())
            sound->push(channels, turn);
        if (monitor && monitor->ring.channels() == channels.count())
            monitor->push(channels, turn);
    });
}

void QMBufferedRecorderSource::pushSides(const AudioBuffers &sides, const platform::AudioTurn &turn) {
    // Read once, as another thread may change it during the turn.
    const int channels = _channels;
    const AudioBuffers &mix = _mix.buffers();
    if (channels == 2)
        return pushData(sides.part(0, 2), turn);
    if (channels == 1) {
        const auto *left = sides.samples<const float>(0), *right = sides.samples<const float>(1);
        // The average can't exceed the louder side: 0.8 and 0.4 give 0.6.
        for (int64_t i = 0; i < turn.frames; i++)
            mix.samples<float>(0)[i] = (left[i] + right[i]) / 2;
    } else {
        // Only the first two channels of _mix are ever written, so the further ones keep their
        // initial content.
        mix.part(0, 2).copyFrom(sides, turn.frames * int64_t(sizeof(float)));
    }
    pushData(mix.part(0, channels), turn);
}

// Play-through

Result<> QMBufferedRecorderSource::setPlayThrough(bool play) {
    // If the source can't play through, the wish counts as off, without an error.
    _playsThrough = play && canPlayThrough();
    if (!_playsThrough)
        closeMonitor();
    else if (_isRunning && !_monitor)
        return openMonitor();
    return {};
}

Result<> QMBufferedRecorderSource::openMonitor() {
    // This destroys an earlier monitor, but the published listeners share its feed, so a thread
    // that is pushing can still write to it until the new one is published.
    _monitor = std::make_unique<InputMonitor>(configuration(), _reserve);
    publish();
    return _monitor->open();
}

void QMBufferedRecorderSource::closeMonitor() {
    _monitor.reset();
    publish();
}
