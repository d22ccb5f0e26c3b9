#include "plugins/ogg/COggEncoder.h"

#include "framework/base/CFile.h"
#include "framework/formats/MetadataKeys.h"
#include "platform/base/Errors.h"
#include "plugins/shared/ChannelOrder.h"
#include "plugins/shared/VorbisComments.h"

#include <QRandomGenerator>
#include <algorithm>
#include <cmath>
#include <vorbis/vorbisenc.h>

using platform::Result;

static constexpr int64_t MostAtATime = 4096;
static constexpr int LowestQuality = 0, HighestQuality = 11;

/// Returns the quality on the scale of the library: from -0.1 to 1.
static float levelOf(int quality) { return float(quality - 1) / 10; }

/// Returns a value below 1 if the bit rate isn't known for this kind of sound.
static long nominalRate(long channels, long rate, int quality) {
    vorbis_info info;
    vorbis_info_init(&info);
    const bool known = vorbis_encode_init_vbr(&info, channels, rate, levelOf(quality)) == 0;
    const long nominal = known ? info.bitrate_nominal : 0;
    vorbis_info_clear(&info);
    return nominal;
}

std::optional<int> COggEncoder::qualityOf(const vorbis_info &file) {
    for (int quality = LowestQuality; file.bitrate_nominal > 0 && quality <= HighestQuality; quality++)
        if (nominalRate(file.channels, file.rate, quality) == file.bitrate_nominal)
            return quality;
    return {};
}

COggEncoder::COggEncoder(CFile &file) : _file(file) { vorbis_info_init(&_info); }

COggEncoder::~COggEncoder() {
    ogg_stream_clear(&_stream);
    vorbis_block_clear(&_block);
    vorbis_dsp_clear(&_analysis);
    vorbis_info_clear(&_info);
}

Result<> COggEncoder::StartSaveSound(const QMSoundQuality &quality, const QVariantMap &metadata) {
    if (!setUp(quality, metadata))
        return platform::errorWithText(
            tr("An Ogg Vorbis file cannot hold this kind of sound with these settings."));
    _order = channelsInOgg(_info.channels);
    vorbis_analysis_init(&_analysis, &_info);
    vorbis_block_init(&_analysis, &_block);
    // Files that are joined to one must have different numbers.
    ogg_stream_init(&_stream, int(QRandomGenerator::global()->generate()));
    writeHeaders(metadata);
    return {};
}

bool COggEncoder::setUp(const QMSoundQuality &quality, const QVariantMap &metadata) {
    const long channels = quality.channels(), rate = std::lround(quality.rate());
    long bitRate = 1000L * metadata[key::BitRate].toInt();
    if (const long highest = nominalRate(channels, rate, HighestQuality); highest > 0)
        bitRate = std::clamp(bitRate, nominalRate(channels, rate, LowestQuality), highest);
    switch (metadata[key::OggType].toInt()) {
    case AverageBitRate:
        return vorbis_encode_init(&_info, channels, rate, -1, bitRate, -1) == 0;
    case VariableBitRate:
        return vorbis_encode_setup_managed(&_info, channels, rate, -1, bitRate, -1) == 0 &&
               vorbis_encode_ctl(&_info, OV_ECTL_RATEMANAGE2_SET, nullptr) == 0 &&
               vorbis_encode_setup_init(&_info) == 0;
    default:
        return vorbis_encode_init_vbr(&_info, channels, rate, levelOf(metadata[key::OggQuality].toInt())) ==
               0;
    }
}

void COggEncoder::writeHeaders(const QVariantMap &metadata) {
    vorbis_comment comments;
    vorbis_comment_init(&comments);
    vorbis_comment_add_tag(&comments, "CREATOR", "Velmora Pro");
    for (const QByteArray &comment : vorbisComments(metadata, double(_info.rate)))
        vorbis_comment_add(&comments, comment.constData());
    ogg_packet headers[3];
    vorbis_analysis_headerout(&_analysis, &comments, &headers[0], &headers[1], &headers[2]);
    for (ogg_packet &header : headers)
        ogg_stream_packetin(&_stream, &header);
    writePages(ogg_stream_flush); // the sound begins on a new page
    vorbis_comment_clear(&comments);
}

Result<> COggEncoder::SaveBlock(const float *samples, int64_t frames) {
    const auto channels = size_t(_info.channels);
    while (frames > 0) {
        const int64_t count = std::min(frames, MostAtATime);
        float **buffers = vorbis_analysis_buffer(&_analysis, int(count));
        for (size_t channel = 0; channel < channels; channel++) {
            float *buffer = buffers[_order[channel]];
            for (size_t i = 0; i < size_t(count); i++)
                buffer[i] = samples[i * channels + channel];
        }
        vorbis_analysis_wrote(&_analysis, int(count));
        writePackets();
        samples += size_t(count) * channels;
        frames -= count;
    }
    return {};
}

Result<> COggEncoder::FinishSaveSound() {
    vorbis_analysis_wrote(&_analysis, 0);
    writePackets();
    return {};
}

void COggEncoder::writePackets() {
    while (vorbis_analysis_blockout(&_analysis, &_block) == 1) {
        vorbis_analysis(&_block, nullptr);
        vorbis_bitrate_addblock(&_block);
        ogg_packet packet;
        while (vorbis_bitrate_flushpacket(&_analysis, &packet) == 1)
            ogg_stream_packetin(&_stream, &packet);
        writePages(ogg_stream_pageout);
    }
}

void COggEncoder::writePages(int (*next)(ogg_stream_state *, ogg_page *)) {
    ogg_page page;
    while (next(&_stream, &page) != 0) {
        _file.WriteData(page.header, page.header_len);
        _file.WriteData(page.body, page.body_len);
    }
}
