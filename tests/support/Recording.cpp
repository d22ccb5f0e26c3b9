#include "tests/support/Recording.h"

#include <gtest/gtest.h>

using namespace platform;

/// A device that runs faster than real time may lose the first turns of a new stream.
constexpr int TurnsUntilSettled = 20;

Recording::Recording(Devices &devices, const QString &device, int64_t room, AudioStream::Turn play) :
    _block(StreamDescription::native(48000, 2), room), _play(std::move(play)) {
    const AudioRoute route = {.output = _play ? device : QString(), .input = device};
    auto stream = devices.open(route, [this](const AudioTurn &turn) { take(turn); });
    if (stream)
        _stream = std::move(*stream);
    else
        ADD_FAILURE() << stream.error().text.toStdString();
}

void Recording::take(const AudioTurn &turn) {
    const bool isLate = std::exchange(_next, turn.position + turn.frames) != turn.position;
    if (_settled < TurnsUntilSettled) {
        _settled = isLate ? 0 : _settled + 1;
        return;
    }
    if (_length == 0) {
        _begin = turn.captured;
        _rate = turn.rate;
    }
    const int64_t frames = std::min(turn.frames, _block.frames() - _length);
    for (int channel = 0; channel < 2; channel++)
        std::copy_n(turn.input.samples<float>(std::min(channel, turn.input.count() - 1)), frames,
                    _block.buffers().samples<float>(channel) + _length);
    _isDisturbed = _isDisturbed || (isLate && frames > 0);
    _length += frames;
    if (_play)
        _play(turn);
}

int64_t Recording::firstSound() const {
    int64_t frame = 0;
    while (frame < _length && sample(0, frame) == 0 && sample(1, frame) == 0)
        frame++;
    return frame;
}

AudioTime Recording::timeOf(int64_t frame) const {
    return _begin + std::chrono::nanoseconds(int64_t(double(frame) / _rate * 1e9));
}
