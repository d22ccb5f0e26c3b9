#include "plugins/ogg/QMOggStreamDecoder.h"

#include "plugins/shared/ChannelMix.h"
#include "plugins/shared/OggComments.h"
#include "plugins/shared/OggPages.h"

#include <cstring>
#include <optional>
#include <vorbis/codec.h>

using platform::Result;
using Manager = QMStreamDecoderManager;

Manager::Answer QMOggStreamDecoder::canDecodeStream(const Manager::Beginning &beginning) {
    constexpr qsizetype Sure = 64; // enough for the header of a page and the name of its codec
    if (beginning.bytes.size() < Sure)
        return Manager::NeedsMore;
    if (beginning.bytes.startsWith("OggS"))
        return isOggOf(beginning.bytes, "\1vorbis") ? Manager::Yes : Manager::No;
    const bool isSaid = beginning.type == "audio/ogg" || beginning.type == "application/ogg" ||
                        beginning.type == "application/x-ogg" || beginning.hasExtension("ogg");
    return isSaid ? Manager::Yes : Manager::No;
}

static constexpr long LowestRate = 1000, HighestRate = 400'000; ///< of audible sound

/// A part of the stream, from one beginning to the next.
class QMOggStreamDecoder::Part {
public:
    explicit Part(int serial) : _stream(serial) {
        vorbis_info_init(&_info);
        vorbis_comment_init(&_comments);
    }
    ~Part() {
        if (_mix) {
            vorbis_block_clear(&_block);
            vorbis_dsp_clear(&_synthesis);
        }
        vorbis_comment_clear(&_comments);
        vorbis_info_clear(&_info);
    }
    Q_DISABLE_COPY_MOVE(Part)

    int bitrate() const { return int(_info.bitrate_nominal / 1000); }

    /// Returns false if the stream isn't Vorbis.
    bool take(ogg_page &page, Listener &listener) {
        ogg_stream_pagein(&_stream, &page); // ignores pages of other streams
        ogg_packet packet;
        for (int found; (found = ogg_stream_packetout(&_stream, &packet)) != 0;) {
            if (found < 0)
                continue; // a part is missing
            if (_mix)
                decode(packet, listener);
            else if (!takeHeader(packet, listener))
                return false;
        }
        return true;
    }

private:
    bool takeHeader(ogg_packet &packet, Listener &listener) {
        if (vorbis_synthesis_headerin(&_info, &_comments, &packet) != 0)
            return false;
        if (++_headers < 3)
            return true;
        if (_info.rate < LowestRate || _info.rate > HighestRate ||
            vorbis_synthesis_init(&_synthesis, &_info) != 0)
            return false;
        vorbis_block_init(&_synthesis, &_block);
        _mix.emplace(double(_info.rate), _info.channels, QMSoundQuality(double(_info.rate), 4, 2));
        listener.takeTitle(title());
        return true;
    }

    /// Returns the title in the same form as stations of other kinds: "Artist - Title".
    QString title() {
        QStringList texts;
        for (const char *tag : {"artist", "title"})
            if (const char *text = vorbis_comment_query(&_comments, tag, 0); text && *text)
                texts.push_back(QString::fromUtf8(text));
        return texts.join(" - ");
    }

    void decode(ogg_packet &packet, Listener &listener) {
        if (vorbis_synthesis(&_block, &packet) != 0)
            return; // the packet is damaged
        vorbis_synthesis_blockin(&_synthesis, &_block);
        float **channels = nullptr;
        while (const int frames = vorbis_synthesis_pcmout(&_synthesis, &channels)) {
            _samples.clear();
            _mix->add(channels, frames, _samples);
            vorbis_synthesis_read(&_synthesis, frames);
            listener.takeSound(_samples, double(_info.rate));
        }
    }

    OggStream _stream;
    vorbis_info _info;
    vorbis_comment _comments;
    int _headers = 0;
    vorbis_dsp_state _synthesis;
    vorbis_block _block;
    std::optional<ChannelMix> _mix; ///< has no value before the sound begins
    std::vector<float> _samples;
};

QMOggStreamDecoder::QMOggStreamDecoder() { ogg_sync_init(&_sync); }

QMOggStreamDecoder::~QMOggStreamDecoder() { ogg_sync_clear(&_sync); }

int QMOggStreamDecoder::bitrate() const { return _part ? _part->bitrate() : 0; }

Result<> QMOggStreamDecoder::feedData(const QByteArray &bytes, Listener &listener) {
    std::memcpy(ogg_sync_buffer(&_sync, long(bytes.size())), bytes.constData(), size_t(bytes.size()));
    ogg_sync_wrote(&_sync, long(bytes.size()));
    ogg_page page;
    for (int found; (found = ogg_sync_pageout(&_sync, &page)) != 0;) {
        if (found < 0)
            continue; // skips other content up to the next page
        if (ogg_page_bos(&page)) {
            auto part = std::make_unique<Part>(ogg_page_serialno(&page));
            if (part->take(page, listener))
                _part = std::move(part);
        } else if (_part && !_part->take(page, listener)) {
            _part.reset();
        }
    }
    return {};
}
