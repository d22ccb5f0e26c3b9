#include "plugins/flac/CFLACEncoder.h"

#include "framework/base/CFile.h"
#include "framework/formats/Artwork.h"
#include "platform/base/Errors.h"
#include "plugins/shared/VorbisComments.h"

#include <FLAC/metadata.h>
#include <QBuffer>
#include <QImageReader>
#include <algorithm>
#include <cmath>

using platform::Result;

namespace {

/// How hard the encoder tries. The more it does, the smaller the file and the longer it takes.
struct Level {
    unsigned blockFrames, predictorOrder, partitionOrder;
    bool midSide = false, looseMidSide = false;
    const char *windows = nullptr;
    unsigned precision = 0; ///< of the predictor's coefficients, in bits; 0: as the library thinks fit
};
constexpr Level Levels[] = {
    {1152, 0, 3},
    {1152, 0, 3, true, true},
    {1152, 0, 3, true},
    {4096, 6, 4},
    {4096, 8, 4, true, true},
    {4096, 8, 5, true},
    {4096, 8, 6, true, false, "tukey(0.5);partial_tukey(2)"},
    {4608, 8, 6, true, false, "tukey(0.5);partial_tukey(2)", 12},
    {4608, 12, 8, true, false, "tukey(0.5);partial_tukey(2);punchout_tukey(3)", 15},
};

/// All that fits into a picture's block beside its description.
constexpr qsizetype MostPictureBytes = (1 << 24) - 1024;

/// As it came, unless it is too big.
QByteArray pictureFile(QImage picture) {
    QByteArray file = fileOfArtwork(picture);
    while (file.size() > MostPictureBytes) {
        QBuffer buffer(&file);
        buffer.open(QIODevice::WriteOnly | QIODevice::Truncate);
        picture.save(&buffer, "JPG", 90);
        picture = picture.scaled(picture.size() / 2, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    return file;
}

FLAC__StreamMetadata *commentBlock(const QVariantMap &metadata) {
    FLAC__StreamMetadata *block = FLAC__metadata_object_new(FLAC__METADATA_TYPE_VORBIS_COMMENT);
    for (QByteArray &comment : vorbisComments(metadata))
        FLAC__metadata_object_vorbiscomment_append_comment(
            block, {FLAC__uint32(comment.size()), reinterpret_cast<FLAC__byte *>(comment.data())}, true);
    return block;
}

FLAC__StreamMetadata *pictureBlock(const QImage &picture) {
    QByteArray file = pictureFile(picture);
    char type[] = "image/jpeg", png[] = "image/png", description[] = "front cover";
    QBuffer buffer(&file);
    const QSize size = QImageReader(&buffer).size();
    FLAC__StreamMetadata *block = FLAC__metadata_object_new(FLAC__METADATA_TYPE_PICTURE);
    block->data.picture.type = FLAC__STREAM_METADATA_PICTURE_TYPE_FRONT_COVER;
    block->data.picture.width = unsigned(size.width());
    block->data.picture.height = unsigned(size.height());
    block->data.picture.depth = unsigned(picture.depth());
    FLAC__metadata_object_picture_set_mime_type(block, file.startsWith("\x89PNG") ? png : type, true);
    FLAC__metadata_object_picture_set_description(block, reinterpret_cast<FLAC__byte *>(description), true);
    FLAC__metadata_object_picture_set_data(block, reinterpret_cast<FLAC__byte *>(file.data()),
                                           FLAC__uint32(file.size()), true);
    return block;
}

// What the library calls while it encodes. The writer asks the file for errors after each step.

FLAC__StreamEncoderWriteStatus write(const FLAC__StreamEncoder *, const FLAC__byte buffer[], size_t bytes,
                                     uint32_t, uint32_t, void *file) {
    static_cast<CFile *>(file)->WriteData(buffer, int64_t(bytes));
    return FLAC__STREAM_ENCODER_WRITE_STATUS_OK;
}

FLAC__StreamEncoderSeekStatus seek(const FLAC__StreamEncoder *, FLAC__uint64 position, void *file) {
    static_cast<CFile *>(file)->SetMarker(int64_t(position));
    return FLAC__STREAM_ENCODER_SEEK_STATUS_OK;
}

FLAC__StreamEncoderTellStatus tell(const FLAC__StreamEncoder *, FLAC__uint64 *position, void *file) {
    *position = FLAC__uint64(static_cast<CFile *>(file)->GetMarker());
    return FLAC__STREAM_ENCODER_TELL_STATUS_OK;
}

} // namespace

CFLACEncoder::CFLACEncoder(CFile &file) : _file(file), _encoder(FLAC__stream_encoder_new()) {}

CFLACEncoder::~CFLACEncoder() {
    FLAC__stream_encoder_delete(_encoder);
    std::ranges::for_each(_blocks, FLAC__metadata_object_delete);
}

Result<> CFLACEncoder::StartSaveSound(const QMSoundQuality &quality, const QVariantMap &metadata) {
    _channels = quality.channels();
    _bits = std::clamp(metadata["QMBitdepth"].toInt(), 12, 24);
    FLAC__stream_encoder_set_channels(_encoder, unsigned(_channels));
    FLAC__stream_encoder_set_bits_per_sample(_encoder, unsigned(_bits));
    FLAC__stream_encoder_set_sample_rate(_encoder, unsigned(std::lround(quality.rate())));
    FLAC__stream_encoder_set_streamable_subset(_encoder, false);
    setLevel(std::clamp(metadata["QMFlacquality"].toInt(), 0, int(std::size(Levels)) - 1));

    _blocks.push_back(commentBlock(metadata));
    if (const auto picture = metadata["QMArtwork"].value<QImage>(); !picture.isNull())
        _blocks.push_back(pictureBlock(picture));
    FLAC__stream_encoder_set_metadata(_encoder, _blocks.data(), unsigned(_blocks.size()));

    if (FLAC__stream_encoder_init_stream(_encoder, write, seek, tell, nullptr, &_file) !=
        FLAC__STREAM_ENCODER_INIT_STATUS_OK)
        return platform::errorWithText(tr("A FLAC file cannot hold sound of this kind."));
    return {};
}

void CFLACEncoder::setLevel(int number) {
    const Level &level = Levels[number];
    FLAC__stream_encoder_set_blocksize(_encoder, level.blockFrames);
    FLAC__stream_encoder_set_max_lpc_order(_encoder, level.predictorOrder);
    FLAC__stream_encoder_set_max_residual_partition_order(_encoder, level.partitionOrder);
    FLAC__stream_encoder_set_do_mid_side_stereo(_encoder, level.midSide && _channels == 2);
    FLAC__stream_encoder_set_loose_mid_side_stereo(_encoder, level.looseMidSide && _channels == 2);
    if (level.windows)
        FLAC__stream_encoder_set_apodization(_encoder, level.windows);
    if (level.precision > 0) {
        FLAC__stream_encoder_set_do_exhaustive_model_search(_encoder, true);
        FLAC__stream_encoder_set_qlp_coeff_precision(_encoder,
                                                     _bits > 16 ? unsigned(32 - _bits) : level.precision);
    }
}

Result<> CFLACEncoder::SaveBlock(const float *samples, int64_t frames) {
    _samples.resize(size_t(frames * _channels));
    const float scale = std::ldexp(1.0F, _bits - 1);
    std::transform(samples, samples + _samples.size(), _samples.begin(), [scale](float sample) {
        return FLAC__int32(std::clamp(std::rint(sample * scale), -scale, scale - 1));
    });
    return result(FLAC__stream_encoder_process_interleaved(_encoder, _samples.data(), unsigned(frames)));
}

Result<> CFLACEncoder::FinishSaveSound() { return result(FLAC__stream_encoder_finish(_encoder)); }

Result<> CFLACEncoder::result(bool done) const {
    if (!done)
        return platform::errorWithText(tr("The sound could not be encoded as FLAC."));
    return {};
}
