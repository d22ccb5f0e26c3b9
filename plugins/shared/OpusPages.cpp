#include "plugins/shared/OpusPages.h"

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

/// Whether a decoder forgets in time what came before. That of speech never quite does, nor one that makes up
/// noise where the encoder left out a pause.
bool isForgetful(const ogg_packet &packet) {
    constexpr int Music = 0x80, Several = 0x03; ///< parts, each of which may be a pause
    return packet.bytes > 2 && (packet.packet[0] & (Music | Several)) == Music;
}

/// One of the streams that follow each other in a file.
class Counter {
public:
    Counter(int serial, int64_t start) : _stream(serial), _position(start) {}

    int64_t position() const { return _position; }
    int64_t skipped() const { return _skipped; }
    int64_t granule() const { return _granule; }
    bool isInHead() const { return _headers < 2; } ///< no page with sound came yet
    /// Each page has told how much sound there was by then; only the last one may leave some out.
    bool isEven() const { return _isEven; }
    bool isForgetful() const { return _isForgetful; }

    void add(ogg_page &page, std::vector<OpusPages::Hole> &holes) {
        ogg_stream_pagein(&_stream, &page);
        ogg_packet packet;
        while (const int result = ogg_stream_packetout(&_stream, &packet)) {
            _isEven &= result > 0;
            if (result < 0 && _granule >= 0 && _hole < 0)
                _hole = _position;
            if (result < 0)
                continue;
            if (_headers < 2) {
                if (_headers++ == 0 && packet.bytes > 11)
                    _skipped = packet.packet[10] | packet.packet[11] << 8;
                _position -= _headers == 1 ? _skipped : 0;
                continue;
            }
            _isForgetful &= ::isForgetful(packet);
            _position += framesOf(packet);
            _sinceGranule += framesOf(packet);
        }
        const int64_t granule = ogg_page_granulepos(&page);
        if (granule < 0 || _headers < 2)
            return;
        const int64_t missing = granule - std::max<int64_t>(_granule, 0) - _sinceGranule;
        if (_hole >= 0 && missing > 0)
            holes.push_back({_hole, missing + Unsettled});
        _isEven &= missing == 0 || (missing < 0 && ogg_page_eos(&page));
        _hole = -1;
        _granule = granule;
        _sinceGranule = 0;
    }

private:
    OggStream _stream;
    int _headers = 0;          ///< that were there
    int64_t _skipped = 0;      ///< what the decoder leaves out at the start
    int64_t _position;         ///< behind the last packet
    int64_t _granule = -1;     ///< where the last page ends, as it says
    int64_t _sinceGranule = 0; ///< the frames behind that
    int64_t _hole = -1;        ///< where something is missing, and not yet known how much
    bool _isEven = true;
    bool _isForgetful = true; ///< so far, every packet
};

} // namespace

OpusPages OpusPages::read(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    OggPages pages(file);
    OpusPages found;
    std::optional<Counter> counter;
    int streams = 0;
    int64_t bytes = 0;
    for (ogg_page page; pages.next(page); bytes += page.header_len + page.body_len) {
        if (ogg_page_bos(&page)) {
            counter.emplace(ogg_page_serialno(&page), counter ? counter->position() : 0);
            streams++;
        }
        if (!counter)
            continue;
        if (!counter->isInHead() && !ogg_page_continued(&page))
            found.places.push_back({bytes, counter->granule()});
        counter->add(page, found.holes);
    }
    if (streams != 1 || !counter->isEven() || !counter->isForgetful() || bytes != file.GetStreamLength())
        found.places.clear();
    found.skipped = counter ? counter->skipped() : 0;
    found.frames = counter ? counter->granule() - found.skipped : 0;
    return found;
}
