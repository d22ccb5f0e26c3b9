#include "plugins/flac/CFLACEncoder.h"

#include "framework/base/CFile.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/PictureBlock.h"
#include "platform/base/Errors.h"
#include "plugins/flac/ArchivedHeader.h"
#include "plugins/flac/ArchivedSound.h"
#include "plugins/flac/CueSheet.h"
#include "plugins/flac/FlacTags.h"
#include "plugins/shared/VorbisComments.h"

#include <FLAC/metadata.h>
#include <QRandomGenerator>
#include <algorithm>
#include <cmath>

using platform::Result;

namespace {

constexpr int64_t InfoAt = 4 + 4; ///< behind the identifier of the file and the header of the block

/// The effort of the encoder. More effort makes the file smaller and takes longer.
struct Level {
    unsigned blockFrames, predictorOrder, partitionOrder;
    bool midSide = false, looseMidSide = false;
    const char *windows = nullptr;
    unsigned precision = 0; ///< bits of the predictor's coefficients; 0 for the library's default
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

FLAC__byte *bytesOf(QByteArray &bytes) { return reinterpret_cast<FLAC__byte *>(bytes.data()); }

FLAC__StreamMetadata *pictureBlock(PictureBlock picture) {
    FLAC__StreamMetadata *block = FLAC__metadata_object_new(FLAC__METADATA_TYPE_PICTURE);
    block->data.picture.type = FLAC__StreamMetadata_Picture_Type(picture.type);
    block->data.picture.width = picture.width;
    block->data.picture.height = picture.height;
    block->data.picture.depth = picture.depth;
    block->data.picture.colors = picture.colors;
    FLAC__metadata_object_picture_set_mime_type(block, picture.mimeType.data(), true);
    FLAC__metadata_object_picture_set_description(block, bytesOf(picture.description), true);
    FLAC__metadata_object_picture_set_data(block, bytesOf(picture.file), FLAC__uint32(picture.file.size()),
                                           true);
    return block;
}

/// Returns the blocks before the sound. Pictures have blocks of their own, except in Ogg files, where other
/// programs look for them among the comments.
std::vector<FLAC__StreamMetadata *> blocksFor(VorbisComments comments, bool isOgg) {
    std::vector blocks = {FLAC__metadata_object_new(FLAC__METADATA_TYPE_VORBIS_COMMENT)};
    for (QByteArray &comment : comments)
        if (const QByteArray name = PictureBlock::CommentName; !isOgg && comment.startsWith(name))
            blocks.push_back(
                pictureBlock(PictureBlock::fromBytes(QByteArray::fromBase64(comment.mid(name.size())))));
        else
            FLAC__metadata_object_vorbiscomment_append_comment(
                blocks.front(), {FLAC__uint32(comment.size()), bytesOf(comment)}, true);
    return blocks;
}

std::vector<FLAC__StreamMetadata *> applicationBlocks(const QVariantList &applications) {
    std::vector<FLAC__StreamMetadata *> blocks;
    for (const QVariant &application : applications) {
        QByteArray bytes = application.toByteArray();
        const QByteArray name = bytes.left(4);
        blocks.push_back(FLAC__metadata_object_new(FLAC__METADATA_TYPE_APPLICATION));
        std::copy_n(name.begin(), 4, blocks.back()->data.application.id);
        bytes.remove(0, 4);
        FLAC__metadata_object_application_set_data(blocks.back(), bytesOf(bytes), unsigned(bytes.size()),
                                                   true);
    }
    return blocks;
}

// The functions that the library calls during encoding. The writer checks the file for errors after each
// step.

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

FLAC__StreamEncoderReadStatus read(const FLAC__StreamEncoder *, FLAC__byte buffer[], size_t *bytes,
                                   void *file) {
    *bytes = size_t(static_cast<CFile *>(file)->ReadData(buffer, int64_t(*bytes)));
    return *bytes > 0 ? FLAC__STREAM_ENCODER_READ_STATUS_CONTINUE
                      : FLAC__STREAM_ENCODER_READ_STATUS_END_OF_STREAM;
}

} // namespace

CFLACEncoder::CFLACEncoder(CFile &file) : _file(file), _encoder(FLAC__stream_encoder_new()) {}

CFLACEncoder::~CFLACEncoder() {
    FLAC__stream_encoder_delete(_encoder);
    std::ranges::for_each(_blocks, FLAC__metadata_object_delete);
}

Result<> CFLACEncoder::StartSaveSound(const QMSoundQuality &quality, const QVariantMap &metadata) {
    _channels = quality.channels();
    _metadata = withFittingMarkers(metadata);
    _bits = std::clamp(metadata[key::BitDepth].toInt(), 4, 24);
    _rate = quality.rate();
    _level = std::clamp(metadata["QMFlacquality"].toInt(), 0, int(std::size(Levels)) - 1);
    configure(_encoder);

    VorbisComments comments = vorbisComments(_metadata, quality.rate());
    comments.insert(comments.begin(), "CREATOR=Velmora Pro");
    if (_speakers)
        comments.push_back(SpeakersComment + QByteArray("0x") + QByteArray::number(_speakers, 16));
    _blocks = blocksFor(comments, isOgg());
    _applications = applicationsFor(_metadata, quality.rate());
    std::ranges::copy(applicationBlocks(_applications), std::back_inserter(_blocks));
    addCueSheet();
    FLAC__stream_encoder_set_metadata(_encoder, _blocks.data(), unsigned(_blocks.size()));

    if (!start())
        return platform::errorWithText(tr("A FLAC file cannot hold sound of this kind."));
    _soundAt = _file.GetMarker();
    return {};
}

/// Reserves the first place for the cue sheet, so that its position in the file is known. Its content depends
/// on the final length of the sound.
void CFLACEncoder::addCueSheet() {
    _sheetBytes = isOgg() ? 0 : cueSheetFor(_metadata, _rate, 0).size();
    if (_sheetBytes == 0)
        return;
    _blocks.insert(_blocks.begin(), FLAC__metadata_object_new(FLAC__METADATA_TYPE_PADDING));
    _blocks.front()->length = unsigned(_sheetBytes);
}

/// Returns whether the ending of the file is one of Ogg.
bool CFLACEncoder::isOgg() const {
    const QString extension = _file.GetFileRec().GetNameEnd();
    return extension == "ogg" || extension == "oga";
}

bool CFLACEncoder::start() {
    if (!isOgg()) {
        _runs.emplace(_file, [this](FLAC__StreamEncoder *encoder) { configure(encoder); });
        return FLAC__stream_encoder_init_stream(_encoder, write, seek, tell, nullptr, &_file) ==
               FLAC__STREAM_ENCODER_INIT_STATUS_OK;
    }
    FLAC__stream_encoder_set_ogg_serial_number(_encoder, int(QRandomGenerator::global()->generate()));
    return FLAC__stream_encoder_init_ogg_stream(_encoder, read, write, seek, tell, nullptr, &_file) ==
           FLAC__STREAM_ENCODER_INIT_STATUS_OK;
}

void CFLACEncoder::configure(FLAC__StreamEncoder *encoder) const {
    FLAC__stream_encoder_set_channels(encoder, unsigned(_channels));
    FLAC__stream_encoder_set_bits_per_sample(encoder, unsigned(_bits));
    FLAC__stream_encoder_set_sample_rate(encoder, unsigned(std::lround(_rate)));
    FLAC__stream_encoder_set_streamable_subset(encoder, false);
    const Level &level = Levels[_level];
    FLAC__stream_encoder_set_blocksize(encoder, level.blockFrames);
    FLAC__stream_encoder_set_max_lpc_order(encoder, level.predictorOrder);
    FLAC__stream_encoder_set_max_residual_partition_order(encoder, level.partitionOrder);
    FLAC__stream_encoder_set_do_mid_side_stereo(encoder, level.midSide && _channels == 2);
    FLAC__stream_encoder_set_loose_mid_side_stereo(encoder, level.looseMidSide && _channels == 2);
    if (level.windows)
        FLAC__stream_encoder_set_apodization(encoder, level.windows);
    if (level.precision > 0) {
        FLAC__stream_encoder_set_do_exhaustive_model_search(encoder, true);
        FLAC__stream_encoder_set_qlp_coeff_precision(encoder,
                                                     _bits > 16 ? unsigned(32 - _bits) : level.precision);
    }
}

Result<> CFLACEncoder::SaveBlock(const float *samples, int64_t frames) {
    _frames += frames;
    _samples.resize(size_t(frames * _channels));
    const float scale = std::ldexp(1.0F, _bits - 1);
    std::transform(samples, samples + _samples.size(), _samples.begin(), [scale](float sample) {
        const float steps = std::clamp(sample * scale, -scale, scale - 1);
        return FLAC__int32(steps + std::copysign(0.5F, steps));
    });
    return result(
        _runs ? _runs->add(_samples)
              : FLAC__stream_encoder_process_interleaved(_encoder, _samples.data(), unsigned(frames)));
}

Result<> CFLACEncoder::FinishSaveSound() {
    const bool encoded = !_runs || _runs->finish();
    const bool finished = FLAC__stream_encoder_finish(_encoder) && encoded;
    if (_runs) {
        const QByteArray info = _runs->streamInfo();
        _file.SetMarker(InfoAt);
        _file.WriteData(info.constData(), info.size());
        writeApplications(info);
    }
    if (_sheetBytes > 0) {
        const QByteArray sheet = cueSheetFor(_metadata, _rate, _frames);
        _file.SetMarker(InfoAt + FLAC__STREAM_METADATA_STREAMINFO_LENGTH);
        _file.SetNumberType(CStream::BigEndian);
        _file << quint32(FLAC__METADATA_TYPE_CUESHEET << 24 | sheet.size());
        _file.WriteData(sheet.constData(), sheet.size());
    }
    return result(finished);
}

/// Writes the blocks of other programs again, which are the last ones before the sound. Some contain its
/// length.
void CFLACEncoder::writeApplications(const QByteArray &streamInfo) {
    const uint32_t usualSpeakers = _channels == 1 ? 4 : 3;
    int64_t end = _soundAt;
    const QVariantList applications =
        applicationsWithSound(_applications, streamInfo, _speakers ? _speakers : usualSpeakers);
    for (auto application = applications.rbegin(); application != applications.rend(); ++application) {
        const QByteArray bytes = application->toByteArray();
        _file.SetMarker(end - bytes.size());
        _file.WriteData(bytes.constData(), bytes.size());
        end -= bytes.size() + FLAC__STREAM_METADATA_HEADER_LENGTH;
    }
}

Result<> CFLACEncoder::result(bool done) const {
    if (!done)
        return platform::errorWithText(tr("The sound could not be encoded as FLAC."));
    return {};
}
