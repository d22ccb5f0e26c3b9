#pragma once

#include <cstdint>

/// A range of frames, and the selected channels. The end is never before the start; otherwise the range isn't
/// limited to the length of any sound.
class QMSoundSelection {
public:
    static constexpr uint16_t AllChannels = 0xFFFF;

    QMSoundSelection() = default;
    /// The smaller position becomes the start.
    QMSoundSelection(int64_t from, int64_t to, uint16_t mask = AllChannels);

    bool operator==(const QMSoundSelection &) const = default;

    int64_t start() const { return _start; }
    int64_t end() const { return _end; } ///< the frame after the last one
    int64_t length() const { return _end - _start; }
    int64_t center() const { return (_start + _end) / 2; }
    bool isEmpty() const { return _end == _start; }
    uint16_t mask() const { return _mask; }

    bool channelSelected(int channel) const;
    /// Returns the number of selected channels in a sound that has that many.
    int numberSelected(int channels) const;

    /// If the new end lies before the start, it is moved to the start. If the new start lies behind the end,
    /// the end moves with it.
    void setStart(int64_t start);
    void setEnd(int64_t end);
    void setLength(int64_t length);
    void setMask(uint16_t mask) { _mask = mask; }
    void setChannelSelected(int channel, bool selected);

    QMSoundSelection shiftedBy(int64_t frames) const;
    /// Returns a range that is extended on both sides. A negative value shortens it, at most to an empty
    /// range at its middle.
    QMSoundSelection extendedBy(int64_t frames) const;

    /// Returns the selection for a sound with that many channels. If none of them is selected, all are.
    QMSoundSelection forChannels(int channels) const;
    /// Returns the range that a paste replaces: an empty selection applies to all channels.
    QMSoundSelection forPaste() const;
    /// Returns the part that lies inside a sound of that length.
    QMSoundSelection within(int64_t length) const;

private:
    int64_t _start = 0;
    int64_t _end = 0;
    uint16_t _mask = AllChannels;
};
