#pragma once

#include "platform/audio/Devices.h"

#include <atomic>

/// Records the first two channels that a device plays or records, until its memory is full.
class Recording {
public:
    /// If play is given, the stream also plays on the device. On a server that runs faster than real time, no
    /// other stream may play.
    Recording(platform::Devices &devices, const QString &device, int64_t room,
              platform::AudioStream::Turn play = {});

    /// Returns true if frames were lost on a busy machine. The sound after them can't be tested.
    bool isDisturbed() const { return _isDisturbed; }

    int64_t length() const { return _length; }
    float sample(int channel, int64_t frame) const { return _block.buffers().samples<float>(channel)[frame]; }
    /// Returns the position of the first frame that isn't silent, or the length if there is none.
    int64_t firstSound() const;
    /// Returns the time at which a frame was heard.
    platform::AudioTime timeOf(int64_t frame) const;

private:
    void take(const platform::AudioTurn &turn);

    platform::AudioBlock _block;
    const platform::AudioStream::Turn _play;
    int64_t _next = 0; ///< the expected position of the next turn
    int _settled = 0;  ///< number of turns without a loss
    std::atomic<int64_t> _length = 0;
    std::atomic<bool> _isDisturbed = false;
    platform::AudioTime _begin;
    double _rate = 0;
    std::unique_ptr<platform::AudioStream> _stream; ///< last member, so that it is destroyed first
};
