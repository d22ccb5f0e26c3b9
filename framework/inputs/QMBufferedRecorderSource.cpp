#include "framework/inputs/QMBufferedRecorderSource.h"

#include <algorithm>

using platform::AudioBuffers;
using platform::Result;
using platform::StreamDescription;

QMBufferedRecorderSource::QMBufferedRecorderSource() : _pushed(std::make_unique<const Sound>()) {}

QMBufferedRecorderSource::~QMBufferedRecorderSource() = default;

StreamDescription QMBufferedRecorderSource::format() const {
    const std::lock_guard lock(_mutex);
    return _sound ? _sound->format() : StreamDescription::native(_interRate, channelsOf(_configuration));
}

/// Null: there is none in the format of now.
void QMBufferedRecorderSource::setSound(const Sound &sound) {
    if (_sound)
        _sound->close();
    {
        const std::lock_guard lock(_mutex);
        _sound = sound;
    }
    _pushed.publish(std::make_unique<const Sound>(sound));
}

QMBufferedRecorderSource::Sound QMBufferedRecorderSource::makeSound() const {
    return std::make_shared<LiveSound>(_interRate, channelsOf(_configuration), _waits);
}

void QMBufferedRecorderSource::beginAnew() { setSound(isStreaming() ? makeSound() : nullptr); }

void QMBufferedRecorderSource::setConfiguration(int configuration) {
    _configuration = std::clamp<int>(configuration, Mono, Surround);
    beginAnew();
}

void QMBufferedRecorderSource::setInterRate(double rate) {
    _interRate = rate;
    beginAnew();
}

Result<> QMBufferedRecorderSource::setRunningState(bool running) {
    if (running == _isRunning || (!running && isStreaming()))
        return {};
    _isRunning = running;
    if (running)
        return startPushing();
    stopPushing();
    return {};
}

Result<> QMBufferedRecorderSource::startStreaming() {
    if (!isStreaming())
        setSound(makeSound());
    return setRunningState(true);
}

void QMBufferedRecorderSource::stopStreaming() {
    if (_sound)
        _sound->close();
    (void)setRunningState(false); // which can't fail
}

void QMBufferedRecorderSource::start() {
    const std::lock_guard lock(_mutex);
    _pulled = _sound;
}

/// Who asked for the format when it had changed already can't take what came before: that is at its end.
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
    _pushed.read([&](const Sound &sound) {
        if (sound && int(sound->format().channels) == channels.count())
            sound->push(channels, turn);
    });
}
