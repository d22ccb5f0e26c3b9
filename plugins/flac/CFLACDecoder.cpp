#include "plugins/flac/CFLACDecoder.h"

#include "framework/base/CFile.h"
#include "framework/formats/Artwork.h"
#include "platform/base/Errors.h"
#include "plugins/shared/VorbisComments.h"

#include <algorithm>
#include <cmath>

using platform::Result;

static void readComments(const FLAC__StreamMetadata_VorbisComment &block, QVariantMap &metadata) {
    std::vector<QByteArray> comments;
    for (uint32_t i = 0; i < block.num_comments; i++)
        comments.emplace_back(reinterpret_cast<const char *>(block.comments[i].entry),
                              block.comments[i].length);
    readVorbisComments(comments, metadata);
}

/// The cover, or else the first of the pictures.
static void readPicture(const FLAC__StreamMetadata_Picture &block, QVariantMap &metadata) {
    if (metadata.contains("QMArtwork") && block.type != FLAC__STREAM_METADATA_PICTURE_TYPE_FRONT_COVER)
        return;
    const QImage picture =
        artworkFromFile(QByteArray(reinterpret_cast<const char *>(block.data), block.data_length));
    if (!picture.isNull())
        metadata["QMArtwork"] = picture;
}

/// What the library calls while it decodes.
struct CFLACDecoder::Callbacks {
    static FLAC__StreamDecoderReadStatus read(const FLAC__StreamDecoder *, FLAC__byte buffer[], size_t *bytes,
                                              void *data) {
        CFile &file = static_cast<CFLACDecoder *>(data)->_file;
        const int64_t left = std::max<int64_t>(file.GetStreamLength() - file.GetMarker(), 0);
        const int64_t wanted = std::min(int64_t(*bytes), left);
        *bytes = size_t(file.ReadData(buffer, wanted));
        if (int64_t(*bytes) < wanted)
            return FLAC__STREAM_DECODER_READ_STATUS_ABORT;
        return wanted > 0 ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE
                          : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
    }

    static FLAC__StreamDecoderWriteStatus write(const FLAC__StreamDecoder *, const FLAC__Frame *frame,
                                                const FLAC__int32 *const channels[], void *data) {
        auto &self = *static_cast<CFLACDecoder *>(data);
        const FLAC__FrameHeader &header = frame->header;
        const QMSoundQuality quality(header.sample_rate, 4, int(header.channels));
        if (!self._quality)
            self._quality = quality;
        self._changed = !(quality == *self._quality);
        if (self._changed)
            return FLAC__STREAM_DECODER_WRITE_STATUS_ABORT;

        const size_t count = header.channels, frames = header.blocksize;
        const float step = std::ldexp(1.0F, 1 - int(header.bits_per_sample));
        self._samples.resize(frames * count);
        for (size_t channel = 0; channel < count; channel++) {
            const FLAC__int32 *from = channels[channel];
            float *to = self._samples.data() + channel;
            for (size_t i = 0; i < frames; i++)
                to[i * count] = float(from[i]) * step;
        }
        return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
    }

    static void readMetadata(const FLAC__StreamDecoder *, const FLAC__StreamMetadata *block, void *data) {
        auto &self = *static_cast<CFLACDecoder *>(data);
        if (block->type == FLAC__METADATA_TYPE_STREAMINFO) {
            const FLAC__StreamMetadata_StreamInfo &info = block->data.stream_info;
            self._quality = QMSoundQuality(info.sample_rate, 4, int(info.channels));
            self._metadata["QMBitdepth"] = int(info.bits_per_sample);
        } else if (block->type == FLAC__METADATA_TYPE_VORBIS_COMMENT) {
            readComments(block->data.vorbis_comment, self._metadata);
        } else if (block->type == FLAC__METADATA_TYPE_PICTURE) {
            readPicture(block->data.picture, self._metadata);
        }
    }

    /// Only parts of the file are missing then.
    static void skip(const FLAC__StreamDecoder *, FLAC__StreamDecoderErrorStatus, void *) {}
};

CFLACDecoder::CFLACDecoder(CFile &file) : _file(file), _decoder(FLAC__stream_decoder_new()) {}

CFLACDecoder::~CFLACDecoder() { FLAC__stream_decoder_delete(_decoder); }

Result<QMSoundQuality> CFLACDecoder::StartReadSound(QVariantMap &metadata) {
    FLAC__stream_decoder_set_metadata_respond(_decoder, FLAC__METADATA_TYPE_VORBIS_COMMENT);
    FLAC__stream_decoder_set_metadata_respond(_decoder, FLAC__METADATA_TYPE_PICTURE);
    const bool started =
        FLAC__stream_decoder_init_stream(_decoder, Callbacks::read, nullptr, nullptr, nullptr, nullptr,
                                         Callbacks::write, Callbacks::readMetadata, Callbacks::skip,
                                         this) == FLAC__STREAM_DECODER_INIT_STATUS_OK;
    if (!started || !FLAC__stream_decoder_process_until_end_of_metadata(_decoder))
        return damaged();
    const bool isEmpty = _quality && FLAC__stream_decoder_get_total_samples(_decoder) == 0;
    if (Result<> decoded = decodeFrame(); !decoded)
        return decoded.error();
    if (!_quality || _quality->rate() <= 0 || (_samples.empty() && !isEmpty))
        return damaged();
    metadata.insert(_metadata);
    metadata["QMCodec"] = "FLAC";
    return *_quality;
}

Result<CSoundDecoder::Block> CFLACDecoder::ReadBlock() {
    std::swap(_block, _samples);
    if (Result<> decoded = decodeFrame(); !decoded)
        return decoded.error();
    return std::as_bytes(std::span(_block));
}

/// Leaves no samples at the end.
Result<> CFLACDecoder::decodeFrame() {
    _samples.clear();
    while (_samples.empty() && FLAC__stream_decoder_get_state(_decoder) != FLAC__STREAM_DECODER_END_OF_STREAM)
        if (!FLAC__stream_decoder_process_single(_decoder) || _changed)
            return damaged();
    return {};
}

platform::Error CFLACDecoder::damaged() const {
    if (const int code = _file.LastError())
        return platform::errorWithCode(code);
    return platform::errorWithText(tr("The FLAC file seems to be damaged."));
}
