#include "plugins/shared/OpusPages.h"

#include "framework/formats/QMSoundFormatFile.h"
#include "framework/model/CTempFile.h"

#include <algorithm>
#include <limits>

namespace {

/// After a gap that isn't at the beginning, the decoder needs 80 ms to recover, and omits that sound, too.
constexpr int64_t Unsettled = 3840;

/// Returns the duration of a packet, from its first bytes.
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

constexpr int Music = 0x80; ///< a flag in the first byte of a packet; the others contain speech

/// Returns whether the output of a decoder soon stops depending on earlier packets. This isn't true for
/// speech, or if the decoder generates noise in pauses that the encoder has omitted.
bool isForgetful(const ogg_packet &packet) {
    constexpr int Several = 0x03; ///< flag for several parts, each of which may be a pause
    return packet.bytes > 2 && (packet.packet[0] & (Music | Several)) == Music;
}

/// The sizes of packets, which tell what the encoder was asked for.
class Sizes {
public:
    void add(const ogg_packet &packet) {
        constexpr int Silence = 3; ///< digital silence takes no more bytes
        const double bytes = double(packet.bytes), seconds = double(framesOf(packet)) / 48000;
        if (seconds == 0)
            return;
        _least = std::min(_least, bytes);
        _most = std::max(_most, bytes);
        if (bytes <= Silence)
            return;
        _packets++;
        _bytes += bytes;
        _squares += bytes * bytes;
        _seconds += seconds;
        if (packet.packet[0] & Music) {
            _packetsOfMusic++;
            _highestOfMusic = std::max(_highestOfMusic, bytes / seconds);
        }
    }
    bool areEqual() const { return _least >= _most; }
    /// The encoder gives a packet of music up to twice the bit rate that it was asked for, and tones and
    /// beats get that much. The mean may be far higher or lower than the bit rate. Speech has about the right
    /// one outside of its pauses.
    double bitRate() const {
        const double rate = areEqual() || 2 * _packetsOfMusic < _packets
                                ? _squares / std::max(_bytes, 1.0) * _packets / std::max(_seconds, 1e-9)
                                : _highestOfMusic / 2;
        return rate / 125;
    }

private:
    // These leave out digital silence:
    double _packets = 0, _packetsOfMusic = 0, _bytes = 0, _squares = 0, _seconds = 0;
    double _highestOfMusic = 0; ///< in bytes a second

    double _least = std::numeric_limits<double>::max(), _most = 0;
};

/// One of the consecutive streams in a file.
class Counter {
public:
    Counter(int serial, int64_t start) : _stream(serial), _position(start) {}

    int64_t position() const { return _position; }
    int64_t skipped() const { return _skipped; }
    int64_t granule() const { return _granule; }
    const OggShift &shift() const { return _shift; }
    bool isInHead() const { return _headers < 2; } ///< before the first page with sound
    /// Returns true if the positions of all pages match the sound; only the last one may omit some of it.
    bool isEven() const { return _isEven; }
    bool isForgetful() const { return _isForgetful; }
    const Sizes &sizes() const { return _sizes; }

    void add(ogg_page &page, std::vector<OpusPages::Hole> &holes) {
        ogg_stream_pagein(&_stream, &page);
        ogg_packet packet;
        while (const int result = ogg_stream_packetout(&_stream, &packet)) {
            _isEven &= result > 0;
            if (result < 0 && _granule >= 0 && _hole < 0)
                _hole = _position + (_granule > 0 ? 0 : _skipped);
            if (result < 0)
                continue;
            if (_headers < 2) {
                if (_headers++ == 0 && packet.bytes > 11)
                    _skipped = packet.packet[10] | packet.packet[11] << 8;
                _position -= _headers == 1 ? _skipped : 0;
                continue;
            }
            _isForgetful &= ::isForgetful(packet);
            _sizes.add(packet);
            _position += framesOf(packet);
            _sinceGranule += framesOf(packet);
        }
        const int64_t granule = ogg_page_granulepos(&page);
        if (_shift.page == 0 && _sinceGranule > 0 && granule != -1)
            _shift = OggShift::from(page, _sinceGranule);
        if (granule < 0 || _headers < 2)
            return;
        const int64_t missing = granule - std::max<int64_t>(_granule, 0) - _sinceGranule;
        if (_hole >= 0 && missing > 0) {
            const int64_t omitted = _granule > 0 ? Unsettled : 0;
            holes.push_back({_hole, missing + omitted});
            _position -= omitted;
        }
        _isEven &= missing == 0 || (missing < 0 && ogg_page_eos(&page));
        _hole = -1;
        _granule = granule;
        _sinceGranule = 0;
    }

private:
    OggStream _stream;
    int _headers = 0;          ///< number of headers read
    int64_t _skipped = 0;      ///< frames that the decoder skips at the beginning
    int64_t _position;         ///< behind the last packet
    int64_t _granule = -1;     ///< the position of the last page's end, as stored there
    int64_t _sinceGranule = 0; ///< frames behind that position
    OggShift _shift;
    int64_t _hole = -1; ///< the position of a gap whose length isn't known yet; negative if there is none
    bool _isEven = true;
    bool _isForgetful = true; ///< true for every packet so far
    Sizes _sizes;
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
    if (counter) {
        found.bitRate = counter->sizes().bitRate();
        found.hasOneRate = counter->sizes().areEqual();
    }
    found.shift = streams == 1 ? counter->shift() : OggShift();
    found.isDamaged = pages.foundDamage();
    return found;
}

platform::Result<std::unique_ptr<CTempFile>> OpusPages::mendedCopy(const QString &path) const {
    if (shift.frames == 0 && !isDamaged)
        return nullptr;
    CFile file(CFileRec(path), CFile::ReadOnly);
    OggPages pages(file, shift);
    auto copy = std::make_unique<CTempFile>(".opus");
    copy->CheckSpace(file.GetStreamLength());
    for (ogg_page page; pages.next(page);) {
        copy->WriteData(page.header, page.header_len);
        copy->WriteData(page.body, page.body_len);
    }
    copy->CloseFile(); // writes the file to the disk
    if (platform::Result<> written = resultOf(*copy); !written)
        return written.error();
    return copy;
}
