#pragma once

#include "platform/audio/Devices.h"

#include <atomic>

/// What a device plays or hears from now on, on its first two channels, until there is no more room for it.
class Recording {
public:
    /// With a turn, its stream also plays on the device. On a server that runs fast nobody else may.
    Recording(platform::Devices &devices, const QString &device, int64_t room,
              platform::AudioStream::Turn play = {});

    /// Frames got lost on a busy machine: what was recorded after them says nothing.
    bool isDisturbed() const { return _isDisturbed; }

    int64_t length() const { return _length; }
    float sample(int channel, int64_t frame) const { return _block.buffers().samples<float>(channel)[frame]; }
    /// Of the first frame that isn't silent; the length when there is none.
    int64_t firstSound() const;
    /// When a frame sounded.
    platform::AudioTime timeOf(int64_t frame) const;

private:
    void take(const platform::AudioTurn &turn);

    platform::AudioBlock _block;
    const platform::AudioStream::Turn _play;
    int64_t _next = 0; ///< position
    int _settled = 0;  ///< turns without a loss
    std::atomic<int64_t> _length = 0;
    std::atomic<bool> _isDisturbed = false;
    platform::AudioTime _begin;
    double _rate = 0;
    std::unique_ptr<platform::AudioStream> _stream; ///< the last, so that it ends first
};
