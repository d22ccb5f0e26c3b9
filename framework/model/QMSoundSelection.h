#pragma once

#include <cstdint>

/// A range of frames, and the channels that take part. The end never lies before the start; beyond that no
/// sound's length limits them.
class QMSoundSelection {
public:
    static constexpr uint16_t AllChannels = 0xFFFF;

    QMSoundSelection() = default;
    /// The smaller position is the start.
    QMSoundSelection(int64_t from, int64_t to, uint16_t mask = AllChannels);

    bool operator==(const QMSoundSelection &) const = default;

    int64_t start() const { return _start; }
    int64_t end() const { return _end; } ///< the frame after the last one
    int64_t length() const { return _end - _start; }
    int64_t center() const { return (_start + _end) / 2; }
    bool isEmpty() const { return _end == _start; }
    uint16_t mask() const { return _mask; }

    bool channelSelected(int channel) const;
    /// Of a sound with that many channels.
    int numberSelected(int channels) const;

    /// An end before the start moves there; a start behind the end takes the end along.
    void setStart(int64_t start);
    void setEnd(int64_t end);
    void setLength(int64_t length);
    void setMask(uint16_t mask) { _mask = mask; }
    void setChannelSelected(int channel, bool selected);

    QMSoundSelection shiftedBy(int64_t frames) const;
    /// Wider by that much on both sides. Narrowed by more than half, it is empty at its middle.
    QMSoundSelection extendedBy(int64_t frames) const;

    /// For a sound with that many channels: of one that has none of those selected, all are.
    QMSoundSelection forChannels(int channels) const;
    /// What a paste replaces: an insertion point is one in all channels.
    QMSoundSelection forPaste() const;
    /// What of it lies in a sound of that length.
    QMSoundSelection within(int64_t length) const;

private:
    int64_t _start = 0;
    int64_t _end = 0;
    uint16_t _mask = AllChannels;
};
