#include "framework/model/QMSoundSelection.h"

#include <algorithm>
#include <bit>

QMSoundSelection::QMSoundSelection(int64_t from, int64_t to, uint16_t mask) :
    _start(std::min(from, to)), _end(std::max(from, to)), _mask(mask) {}

bool QMSoundSelection::channelSelected(int channel) const {
    return channel >= 0 && channel < 16 && _mask >> channel & 1;
}

int QMSoundSelection::numberSelected(int channels) const {
    const uint32_t present = (1U << std::clamp(channels, 0, 16)) - 1;
    return std::popcount(_mask & present);
}

void QMSoundSelection::setStart(int64_t start) {
    _start = start;
    _end = std::max(_end, start);
}

void QMSoundSelection::setEnd(int64_t end) { _end = std::max(_start, end); }

void QMSoundSelection::setLength(int64_t length) { _end = _start + std::max<int64_t>(length, 0); }

void QMSoundSelection::setChannelSelected(int channel, bool selected) {
    if (channel < 0 || channel >= 16)
        return;
    const auto bit = uint16_t(1U << channel);
    _mask = uint16_t(selected ? _mask | bit : _mask & ~bit);
}

QMSoundSelection QMSoundSelection::shiftedBy(int64_t frames) const {
    return {_start + frames, _end + frames, _mask};
}

QMSoundSelection QMSoundSelection::extendedBy(int64_t frames) const {
    if (length() + 2 * frames < 0)
        return {center(), center(), _mask};
    return {_start - frames, _end + frames, _mask};
}

QMSoundSelection QMSoundSelection::forChannels(int channels) const {
    return {_start, _end, numberSelected(channels) > 0 ? _mask : AllChannels};
}

QMSoundSelection QMSoundSelection::forPaste() const {
    return isEmpty() ? QMSoundSelection(_start, _end) : *this;
}

QMSoundSelection QMSoundSelection::within(int64_t length) const {
    return {std::clamp<int64_t>(_start, 0, length), std::clamp<int64_t>(_end, 0, length), _mask};
}
