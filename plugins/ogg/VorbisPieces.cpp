#include "plugins/ogg/VorbisPieces.h"

#include "platform/system/Files.h"

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <algorithm>
#include <vorbis/vorbisfile.h>

namespace {

class VorbisPieceDecoder : public PieceDecoder {
public:
    VorbisPieceDecoder(const QString &path, const QMSoundQuality &quality) :
        _quality(quality), _open(ov_fopen(platform::systemPath(path).constData(), &_vorbis) == 0) {}
    ~VorbisPieceDecoder() override {
        if (_open)
            ov_clear(&_vorbis);
    }

    /// Returns the length, or 0 if the file has several streams, or another kind of sound than expected.
    int64_t length() {
        if (!_open || ov_streams(&_vorbis) != 1)
            return 0;
        const vorbis_info &info = *ov_info(&_vorbis, 0);
        const QMSoundQuality quality(double(info.rate), 4, info.channels);
        return quality == _quality ? std::max<int64_t>(ov_pcm_total(&_vorbis, 0), 0) : 0;
    }

    bool seek(int64_t frame, int64_t) override {
        return _open && ov_pcm_seek(&_vorbis, frame) == 0 && ov_pcm_tell(&_vorbis) == frame;
    }
    /// Fails at a gap or the end, because both mean that the file is damaged.
    bool read(std::byte *to, int64_t frames) override {
        const auto channels = size_t(_quality.channels());
        for (auto *next = reinterpret_cast<float *>(to); frames > 0;) {
            float **samples = nullptr;
            int link = 0;
            const long count =
                ov_read_float(&_vorbis, &samples, int(std::min<int64_t>(frames, 1 << 14)), &link);
            if (count <= 0)
                return false;
            for (size_t channel = 0; channel < channels; channel++)
                for (long i = 0; i < count; i++)
                    next[size_t(i) * channels + channel] = samples[channel][i];
            next += size_t(count) * channels;
            frames -= count;
        }
        return true;
    }

private:
    const QMSoundQuality _quality;
    OggVorbis_File _vorbis = {};
    const bool _open;
};

/// Counts the frames of a stream by its packets.
class PacketCounter {
public:
    explicit PacketCounter(int serial) : _stream(serial) {
        vorbis_info_init(&_info);
        vorbis_comment_init(&_comments);
    }
    ~PacketCounter() {
        vorbis_comment_clear(&_comments);
        vorbis_info_clear(&_info);
    }
    Q_DISABLE_COPY_MOVE(PacketCounter)

    int64_t frames() const { return _frames; }
    /// Returns false if the page's position isn't the number of frames up to its end. Only the last page may
    /// omit some of them.
    bool add(ogg_page &page) {
        ogg_stream_pagein(&_stream, &page);
        ogg_packet packet;
        while (const int result = ogg_stream_packetout(&_stream, &packet))
            if (result < 0 || !add(packet))
                return false;
        const int64_t position = ogg_page_granulepos(&page);
        return position < 0 || position == _frames || (position < _frames && ogg_page_eos(&page));
    }

private:
    bool add(ogg_packet &packet) {
        if (_headers < 3) {
            _headers++;
            return vorbis_synthesis_headerin(&_info, &_comments, &packet) == 0;
        }
        const long block = vorbis_packet_blocksize(&_info, &packet);
        _frames += _block > 0 ? (_block + block) / 4 : 0; // the halves of two blocks overlap
        _block = block;
        return block > 0;
    }

    OggStream _stream;
    vorbis_info _info;
    vorbis_comment _comments;
    int _headers = 0; ///< number of headers read
    long _block = 0;  ///< the size of the last packet's block
    int64_t _frames = 0;
};

/// Returns whether the library finds each frame by its position: the file has a single undamaged stream,
/// whose pages count its frames. Those of streams that were cut out of others, or come from a film, often
/// don't. The library also takes long to find the last page before much other data.
bool isEven(const QString &path) {
    constexpr int64_t MostBehind = 1 << 20;
    CFile file(CFileRec(path), CFile::ReadOnly);
    OggPages pages(file);
    std::optional<PacketCounter> counter;
    int64_t end = 0;
    for (ogg_page page; pages.next(page); end = pages.position()) {
        if (ogg_page_bos(&page) && counter)
            return false;
        if (ogg_page_bos(&page))
            counter.emplace(ogg_page_serialno(&page));
        if (!counter || !counter->add(page))
            return false;
    }
    return counter && !pages.foundDamage() && file.GetStreamLength() - end <= MostBehind;
}

} // namespace

std::optional<SoundPieces> vorbisPieces(const QString &path, const QMSoundQuality &quality) {
    const bool isPlain = quality.channels() <= 2 && isEven(path);
    const int64_t frames = isPlain ? VorbisPieceDecoder(path, quality).length() : 0;
    if (frames == 0)
        return {};
    return SoundPieces{quality, frames, [=] { return std::make_unique<VorbisPieceDecoder>(path, quality); }};
}

OggShift vorbisShift(const QString &path) {
    /// A cut at an exact frame leaves a page with the sound of one packet, whose start the library drops as
    /// it should. From longer pages, it drops the start of the last packet.
    constexpr int FewPackets = 2;
    CFile file(CFileRec(path), CFile::ReadOnly);
    OggPages pages(file);
    std::optional<PacketCounter> counter;
    int serial = 0;
    for (ogg_page page; pages.next(page);) {
        if (!counter && QByteArrayView(page.body, page.body_len).startsWith("\1vorbis"))
            counter.emplace(serial = ogg_page_serialno(&page));
        if (!counter || ogg_page_serialno(&page) != serial)
            continue;
        counter->add(page);
        if (counter->frames() > 0 && ogg_page_granulepos(&page) != -1)
            return ogg_page_packets(&page) > FewPackets ? OggShift::from(page, counter->frames())
                                                        : OggShift();
    }
    return {};
}
