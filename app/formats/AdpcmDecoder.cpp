#include "app/formats/AdpcmDecoder.h"

#include "app/formats/SampleDecoder.h"

#include <QtEndian>
#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>

using platform::StreamDescription;

static constexpr uint32_t AppleHeader = 2, ImaHeader = 4, MicrosoftHeader = 7; // in bytes per channel

static int clipped(int sample) { return std::clamp(sample, -0x8000, 0x7FFF); }

static float toFloat(int sample) { return float(sample) * 0x1p-15F; }

/// Return one of the two samples in a byte.
static int lowerHalf(std::byte both) { return int(both & std::byte(15)); }
static int upperHalf(std::byte both) { return int(both >> 4); }

// IMA

bool AdpcmDecoder::decodeIma(const std::byte *packet, float *to) {
    const size_t channels = _channels.size();
    for (ImaChannel &channel : _channels) {
        channel = {qFromLittleEndian<qint16>(packet), qFromLittleEndian<quint16>(packet + 2)};
        if (channel.step >= ImaChannel::Steps)
            return false;
        *to++ = toFloat(channel.last);
        packet += ImaHeader;
    }
    // Eight samples of each channel follow each other.
    for (uint32_t frame = 1; frame + 8 <= _format.framesPerPacket; frame += 8, to += 8 * channels)
        for (size_t i = 0; i < channels; i++, packet += 4)
            for (size_t sample = 0; sample < 8; sample++) {
                const std::byte both = packet[sample / 2];
                _channels[i].follow(sample % 2 ? upperHalf(both) : lowerHalf(both));
                to[sample * channels + i] = toFloat(_channels[i].last);
            }
    return true;
}

/// Decodes a packet. Its header has a rounded start value for each channel, so the value from the previous
/// packet is used if it matches, because that is more exact.
bool AdpcmDecoder::decodeApple(const std::byte *packet, float *to) {
    const size_t channels = _channels.size();
    for (size_t i = 0; i < channels; i++) {
        ImaChannel &channel = _channels[i];
        const int header = qFromBigEndian<qint16>(packet);
        const ImaChannel rounded = {header & ~0x7F, header & 0x7F};
        if (rounded.step >= ImaChannel::Steps)
            return false;
        if (rounded.step != channel.step || std::abs(rounded.last - channel.last) > 0x7F)
            channel = rounded;
        packet += AppleHeader;
        for (size_t sample = 0; sample < 64; sample++) {
            const std::byte both = packet[sample / 2];
            channel.followInParts(sample % 2 ? upperHalf(both) : lowerHalf(both));
            to[sample * channels + i] = toFloat(channel.last);
        }
        packet += 32;
    }
    return true;
}

// Microsoft

bool AdpcmDecoder::decodeMicrosoft(const std::byte *packet, float *to) const {
    static constexpr std::array<std::array<int, 2>, 7> Weights = {
        {{256, 0}, {512, -256}, {0, 0}, {192, 64}, {240, 0}, {460, -208}, {392, -232}}};
    static constexpr std::array<int, 16> Growth = {230, 230, 230, 230, 307, 409, 512, 614,
                                                   768, 614, 512, 409, 307, 230, 230, 230};
    // The greatest step that can grow without an overflow.
    static constexpr int MostStep = std::numeric_limits<int>::max() / 768;
    struct State {
        std::array<int, 2> weights;
        int step, last, beforeLast;
    };
    const size_t channels = _channels.size();
    std::array<State, 2> states;
    for (size_t i = 0; i < channels; i++) {
        const auto kind = size_t(packet[i]);
        if (kind >= Weights.size())
            return false;
        const auto value = [&](size_t number) {
            return int(qFromLittleEndian<qint16>(packet + channels + 2 * (number * channels + i)));
        };
        states[i] = {Weights[kind], value(0), value(1), value(2)};
        to[i] = toFloat(states[i].beforeLast);
        to[channels + i] = toFloat(states[i].last);
    }
    packet += MicrosoftHeader * channels;
    const size_t count = (_format.framesPerPacket - 2) * channels;
    for (size_t sample = 0; sample < count; sample++) {
        State &state = states[sample % channels];
        const int code = sample % 2 ? lowerHalf(packet[sample / 2]) : upperHalf(packet[sample / 2]);
        const int expected = (state.last * state.weights[0] + state.beforeLast * state.weights[1]) / 256;
        state.beforeLast = state.last;
        state.last = clipped(expected + (code < 8 ? code : code - 16) * state.step);
        state.step = std::clamp(Growth[size_t(code)] * state.step >> 8, 16, MostStep);
        to[2 * channels + sample] = toFloat(state.last);
    }
    return true;
}

bool AdpcmDecoder::knows(const StreamDescription &format) {
    const uint32_t channels = format.channels, bytes = format.bytesPerPacket, frames = format.framesPerPacket;
    switch (format.formatId) {
    case SampleDecoder::ImaAdpcm:
        return channels > 0 && frames % 8 == 1 && bytes >= channels * (ImaHeader + (frames - 1) / 8 * 4);
    case SampleDecoder::AppleAdpcm:
        return channels > 0 && frames == 64 && bytes >= channels * (AppleHeader + 32);
    case SampleDecoder::MicrosoftAdpcm:
        return (channels == 1 || channels == 2) && frames >= 2 &&
               bytes >= channels * MicrosoftHeader + ((frames - 2) * channels + 1) / 2;
    default:
        return false;
    }
}

AdpcmDecoder::AdpcmDecoder(const StreamDescription &format) : _format(format), _channels(format.channels) {}

void AdpcmDecoder::decode(const std::byte *packet, float *to) {
    const bool decoded = _format.formatId == SampleDecoder::ImaAdpcm     ? decodeIma(packet, to)
                         : _format.formatId == SampleDecoder::AppleAdpcm ? decodeApple(packet, to)
                                                                         : decodeMicrosoft(packet, to);
    if (!decoded)
        std::fill_n(to, _format.framesPerPacket * _format.channels, 0.0F);
}
