#include "plugins/flac/CFLACDecoder.h"

#include "framework/base/CFile.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/PictureBlock.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/base/Errors.h"
#include "plugins/flac/ArchivedHeader.h"
#include "plugins/flac/ArchivedTags.h"
#include "plugins/flac/CueSheet.h"
#include "plugins/flac/FlacPieces.h"
#include "plugins/flac/FlacTags.h"
#include "plugins/shared/ChannelOrder.h"
#include "plugins/shared/OggComments.h"
#include "plugins/shared/OggPages.h"

#include <algorithm>
#include <cmath>

using platform::Result;

static QByteArray bytesOf(const FLAC__byte *bytes, uint32_t count) {
    return {reinterpret_cast<const char *>(bytes), qsizetype(count)};
}

/// Returns a picture in the form of an Ogg file's comment.
static QByteArray commentFor(const FLAC__StreamMetadata_Picture &picture) {
    const PictureBlock block{picture.type,
                             picture.mime_type,
                             reinterpret_cast<const char *>(picture.description),
                             picture.width,
                             picture.height,
                             picture.depth,
                             picture.colors,
                             bytesOf(picture.data, picture.data_length)};
    return PictureBlock::CommentName + block.bytes().toBase64();
}

/// Adds data from the other places to the markers. The comments contain all markers, unless another program
/// wrote the file; the other places contain more about each.
static void addMarkers(QVariantMap &metadata, double rate,
                       std::initializer_list<QMMarkerList::Markers> others) {
    QMMarkerList::Markers markers = markersIn(metadata);
    const bool isWhole = !markers.empty();
    for (const QMMarkerList::Markers &said : others)
        for (const QMMarker &other : said) {
            const auto same = std::ranges::find_if(markers, [&](const QMMarker &marker) {
                return std::abs(double(marker.position - other.position)) * 1000 <= rate;
            });
            if (same != markers.end()) {
                same->position = other.position;
                same->length = std::max(same->length, other.length);
                same->notes.insert(other.notes);
            } else if (!isWhole) {
                markers.push_back(other);
            }
        }
    if (!markers.empty())
        setMarkers(metadata, markers);
}

/// Adds the texts and the cover that the FLAC file itself lacks, and the chunks that only WAV or AIFF files
/// can have.
static void addTexts(QVariantMap &metadata, const QVariantMap &archived) {
    for (const QString &key :
         QMid3Converter::textKeys() + QStringList{key::Artwork, KeptWaveInfo, KeptAiffChunks})
        if (archived.contains(key) && !metadata.contains(key))
            metadata[key] = archived[key];
}

/// The functions that the library calls during decoding.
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

    static FLAC__StreamDecoderTellStatus tell(const FLAC__StreamDecoder *, FLAC__uint64 *position,
                                              void *data) {
        *position = FLAC__uint64(static_cast<CFLACDecoder *>(data)->_file.GetMarker());
        return FLAC__STREAM_DECODER_TELL_STATUS_OK;
    }

    static FLAC__StreamDecoderWriteStatus write(const FLAC__StreamDecoder *, const FLAC__Frame *frame,
                                                const FLAC__int32 *const channels[], void *data) {
        auto &self = *static_cast<CFLACDecoder *>(data);
        const FLAC__FrameHeader &header = frame->header;
        const QMSoundQuality quality(header.sample_rate, 4, int(header.channels));
        if (!self._quality)
            self._quality = quality;
        if (std::exchange(self._broken, false))
            return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
        self._start = int64_t(header.number.sample_number);

        const size_t count = header.channels, frames = header.blocksize;
        const float step = std::ldexp(1.0F, 1 - int(header.bits_per_sample));
        if (self._mix || !(quality == *self._quality)) {
            self.convert(quality, channels, int64_t(frames), step);
            return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
        }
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
            self._info = info;
        } else if (block->type == FLAC__METADATA_TYPE_VORBIS_COMMENT) {
            const FLAC__StreamMetadata_VorbisComment &comments = block->data.vorbis_comment;
            for (uint32_t i = 0; i < comments.num_comments; i++)
                self._comments.push_back(bytesOf(comments.comments[i].entry, comments.comments[i].length));
        } else if (block->type == FLAC__METADATA_TYPE_PICTURE) {
            self._comments.push_back(commentFor(block->data.picture));
        } else if (block->type == FLAC__METADATA_TYPE_CUESHEET) {
            self._tracks = readCueSheet(block->data.cue_sheet, self._disc);
        } else if (block->type == FLAC__METADATA_TYPE_APPLICATION && block->length >= 4) {
            const FLAC__StreamMetadata_Application &application = block->data.application;
            self._applications.push_back(bytesOf(application.id, 4) +
                                         bytesOf(application.data, block->length - 4));
        }
    }

    /// Called for damage, which only affects parts of the file.
    static void skip(const FLAC__StreamDecoder *, FLAC__StreamDecoderErrorStatus status, void *data) {
        auto &self = *static_cast<CFLACDecoder *>(data);
        self._damaged = true;
        self._broken = status == FLAC__STREAM_DECODER_ERROR_STATUS_FRAME_CRC_MISMATCH;
    }
};

CFLACDecoder::CFLACDecoder(CFile &file) : _file(file), _decoder(FLAC__stream_decoder_new()) {}

CFLACDecoder::~CFLACDecoder() { FLAC__stream_decoder_delete(_decoder); }

Result<QMSoundQuality> CFLACDecoder::StartReadSound(QVariantMap &metadata) {
    if (!start() || !FLAC__stream_decoder_process_until_end_of_metadata(_decoder))
        return damaged();
    _damaged = false;
    const bool isEmpty = _quality && FLAC__stream_decoder_get_total_samples(_decoder) == 0;
    if (Result<> decoded = decodeFrame(); !decoded)
        return decoded.error();
    if (!_quality || _quality->rate() <= 0 || (_samples.empty() && !isEmpty))
        return damaged();
    metadata.insert(_disc);
    const int bits = _info ? int(_info->bits_per_sample) : 0;
    if (bits > 24)
        notePart(metadata, FilePart::FineSamples);
    if (_isOgg && !_disc.isEmpty())
        notePart(metadata, FilePart::CueSheet);
    readVorbisComments(_comments, _quality->rate(), metadata);
    const QVariantMap archived = archivedMetadata(_applications);
    addMarkers(metadata, _quality->rate(), {_tracks, markersIn(archived)});
    addTexts(metadata, archived);
    metadata[key::Codec] = "FLAC";
    if (!_applications.isEmpty())
        metadata[ApplicationsKey] = _applications;
    readArchivedChunks(metadata, _quality->rate());
    if (!_applications.isEmpty())
        noteTexts(metadata);
    if (bits)
        metadata[key::BitDepth] = bits;
    return *_quality;
}

bool CFLACDecoder::start() {
    const int64_t some = std::min<int64_t>(QMSoundFormat::bytesToRecognise, _file.GetStreamLength());
    _isOgg = isOggOf(_file.ReadBytes(some), FlacInOgg);
    _file.SetMarker(0);
    for (const auto type : {FLAC__METADATA_TYPE_VORBIS_COMMENT, FLAC__METADATA_TYPE_PICTURE,
                            FLAC__METADATA_TYPE_APPLICATION, FLAC__METADATA_TYPE_CUESHEET})
        FLAC__stream_decoder_set_metadata_respond(_decoder, type);
    const auto init = _isOgg ? FLAC__stream_decoder_init_ogg_stream : FLAC__stream_decoder_init_stream;
    return init(_decoder, Callbacks::read, nullptr, Callbacks::tell, nullptr, nullptr, Callbacks::write,
                Callbacks::readMetadata, Callbacks::skip, this) == FLAC__STREAM_DECODER_INIT_STATUS_OK;
}

std::optional<SoundPieces> CFLACDecoder::pieces() const {
    return _info ? flacPieces(_file.GetFileRec().GetFullName(), *_info) : std::nullopt;
}

uint32_t CFLACDecoder::speakers() const { return valueBehind(SpeakersComment, _comments).toUInt(nullptr, 0); }

Result<CSoundDecoder::Block> CFLACDecoder::ReadBlock() {
    std::swap(_block, _samples);
    _missing = std::exchange(_missingNext, 0);
    if (_block.empty() && _missing == 0 && _isOgg && !isOneWholeSong(_file))
        _missing = 1; // the library says nothing of the first and the last page, nor of other songs
    if (Result<> decoded = decodeFrame(); !decoded)
        return decoded.error();
    return std::as_bytes(std::span(_block));
}

/// Decodes the next frame. There are no samples at the end. Where frames are missing, the library may deliver
/// silent ones before the next frame, and only the latter is used.
Result<> CFLACDecoder::decodeFrame() {
    _samples.clear();
    while (_samples.empty() && FLAC__stream_decoder_get_state(_decoder) != FLAC__STREAM_DECODER_END_OF_STREAM)
        if (!FLAC__stream_decoder_process_single(_decoder))
            return damaged();
    if (!_quality)
        return {};
    if (_mix) {
        if (_samples.empty()) {
            finishMix();
            _position = int64_t(FLAC__stream_decoder_get_total_samples(_decoder));
        }
        return {};
    }
    if (!_samples.empty())
        FLAC__stream_decoder_get_decode_position(_decoder, &_frameEnd);
    else if (int64_t(_frameEnd) < _file.GetStreamLength())
        _start = int64_t(FLAC__stream_decoder_get_total_samples(_decoder));
    if (std::exchange(_damaged, false) || _position > 0)
        _missingNext = std::max<int64_t>(_start - _position, 0);
    _position = _start + int64_t(_samples.size()) / _quality->channels();
    return {};
}

/// After a change of the format, missing frames can't be recognised by their numbers any more.
void CFLACDecoder::convert(const QMSoundQuality &quality, const FLAC__int32 *const channels[], int64_t frames,
                           float step) {
    if (!_mix || !(quality == _mixed)) {
        finishMix();
        _mix.emplace(quality.rate(), quality.channels(), *_quality);
        _mixed = quality;
    }
    const std::vector<int> places = channelsInOgg(quality.channels());
    std::vector<std::vector<float>> floats(places.size());
    std::vector<const float *> inOgg(places.size());
    for (size_t channel = 0; channel < places.size(); channel++) {
        floats[channel].resize(size_t(frames));
        std::transform(channels[channel], channels[channel] + frames, floats[channel].begin(),
                       [step](FLAC__int32 sample) { return float(sample) * step; });
        inOgg[size_t(places[channel])] = floats[channel].data();
    }
    _mix->add(inOgg.data(), frames, _samples);
}

void CFLACDecoder::finishMix() {
    if (_mix)
        _mix->finish(_samples);
    _mix.reset();
}

platform::Error CFLACDecoder::damaged() const {
    if (const int code = _file.LastError())
        return platform::errorWithCode(code);
    return platform::errorWithText(tr("The FLAC file seems to be damaged."));
}
