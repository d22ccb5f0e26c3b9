#include "app/formats/AdpcmEncoder.h"

static constexpr size_t Frames = 64;

/// Adds a packet. It begins with each channel's current value, rounded to leave room for the step's number.
void AdpcmEncoder::addPacket(const int16_t *frames) {
    for (size_t i = 0; i < _channels.size(); i++) {
        ImaChannel &channel = _channels[i];
        const int start = (channel.last & ~0x7F) | channel.step;
        _packets.push_back(std::byte(start >> 8 & 0xFF));
        _packets.push_back(std::byte(start & 0xFF));
        const auto next = [&](size_t frame) {
            const int code = channel.codeFor(frames[frame * _channels.size() + i]);
            channel.followInParts(code);
            return code;
        };
        for (size_t frame = 0; frame < Frames; frame += 2) {
            const int lower = next(frame), upper = next(frame + 1);
            _packets.push_back(std::byte(upper << 4 | lower));
        }
    }
}

std::span<const std::byte> AdpcmEncoder::encode(std::span<const int16_t> samples) {
    const size_t packet = Frames * _channels.size();
    _waiting.insert(_waiting.end(), samples.begin(), samples.end());
    _packets.clear();
    size_t done = 0;
    for (; done + packet <= _waiting.size(); done += packet)
        addPacket(_waiting.data() + done);
    _waiting.erase(_waiting.begin(), _waiting.begin() + ptrdiff_t(done));
    return _packets;
}

std::span<const std::byte> AdpcmEncoder::finish() {
    if (_waiting.empty())
        return {};
    const std::vector<int16_t> silence(Frames * _channels.size() - _waiting.size());
    return encode(silence);
}
