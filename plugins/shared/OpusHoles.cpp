#include "plugins/shared/OpusHoles.h"

#include "framework/base/CFile.h"
#include "plugins/shared/OggPages.h"

namespace {

/// Behind a hole the decoder needs 80 ms to find its way, and leaves these out as well.
constexpr int64_t Unsettled = 3840;

/// How long a packet sounds, by its first bytes.
int64_t framesOf(const ogg_packet &packet) {
    if (packet.bytes < 1)
        return 0;
    const int form = packet.packet[0], size = form >> 3 & 3;
    const int64_t frames = form & 0x80             ? 120 << size
                           : (form & 0x60) == 0x60 ? (size & 1 ? 960 : 480)
                           : size == 3             ? 2880
                                                   : 480 << size;
    const int count = (form & 3) == 0    ? 1
                      : (form & 3) < 3   ? 2
                      : packet.bytes > 1 ? packet.packet[1] & 0x3F
                                         : 0;
    return frames * count;
}

/// One of the streams that follow each other in a file.
class Counter {
public:
    Counter(int serial, int64_t start) : _stream(serial), _position(start) {}

    int64_t position() const { return _position; }

    void add(ogg_page &page, std::vector<OpusHole> &holes) {
        ogg_stream_pagein(&_stream, &page);
        ogg_packet packet;
        while (const int result = ogg_stream_packetout(&_stream, &packet)) {
            if (result < 0 && _granule >= 0 && _hole < 0)
                _hole = _position;
            if (result < 0)
                continue;
            if (_headers < 2) {
                if (_headers++ == 0 && packet.bytes > 11) // which the decoder skips at the start
                    _position -= packet.packet[10] | packet.packet[11] << 8;
                continue;
            }
            _position += framesOf(packet);
            _sinceGranule += framesOf(packet);
        }
        const int64_t granule = ogg_page_granulepos(&page);
        if (granule < 0 || _headers < 2)
            return;
        if (const int64_t missing = granule - _granule - _sinceGranule; _hole >= 0 && missing > 0)
            holes.push_back({_hole, missing + Unsettled});
        _hole = -1;
        _granule = granule;
        _sinceGranule = 0;
    }

private:
    OggStream _stream;
    int _headers = 0;          ///< that were there
    int64_t _position;         ///< behind the last packet
    int64_t _granule = -1;     ///< where the last page ends, as it says
    int64_t _sinceGranule = 0; ///< the frames behind that
    int64_t _hole = -1;        ///< where something is missing, and not yet known how much
};

} // namespace

std::vector<OpusHole> holesInOpus(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    OggPages pages(file);
    std::vector<OpusHole> holes;
    std::optional<Counter> counter;
    for (ogg_page page; pages.next(page);) {
        if (ogg_page_bos(&page))
            counter.emplace(ogg_page_serialno(&page), counter ? counter->position() : 0);
        if (counter)
            counter->add(page, holes);
    }
    return holes;
}
