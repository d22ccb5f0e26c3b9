#include "plugins/ogg/COggDecoder.h"

#include "framework/base/CFile.h"
#include "framework/formats/MetadataKeys.h"
#include "platform/base/Errors.h"
#include "plugins/ogg/COggEncoder.h"
#include "plugins/ogg/VorbisPieces.h"
#include "plugins/shared/OggComments.h"

#include <algorithm>
#include <cmath>
#include <utility>

using platform::Result;

namespace {

constexpr int MostFrames = 8192;
constexpr int MostChannels = 8; ///< the positions of more channels aren't defined
/// The most frames on a page, at whose end the position is known: at most 255 packets end on a page, and none
/// has more than 4096 frames.
constexpr int64_t MostOnPage = 255 * 4096;

} // namespace

size_t COggDecoder::read(void *to, size_t size, size_t count, void *decoder) {
    auto &self = *static_cast<COggDecoder *>(decoder);
    if (ogg_page page; self._unread.isEmpty() && self._pages->next(page))
        self._unread = {page.header, page.header_len + page.body_len}; // the body follows the header
    const qsizetype bytes = std::min(qsizetype(size * count), self._unread.size());
    std::copy_n(self._unread.data(), bytes, static_cast<char *>(to));
    self._unread = self._unread.sliced(bytes);
    return size_t(bytes) / size;
}

COggDecoder::~COggDecoder() {
    if (_open)
        ov_clear(&_vorbis);
}

Result<QMSoundQuality> COggDecoder::StartReadSound(QVariantMap &metadata) {
    // Without seeking, the library distinguishes parts even if they have the same number.
    _pages.emplace(_file, vorbisShift(_file.GetFileRec().GetFullName()));
    _open = ov_open_callbacks(this, &_vorbis, nullptr, 0, {read, nullptr, nullptr, nullptr}) == 0;
    if (!_open) {
        _file.SetMarker(0);
        return platform::errorWithText(_file.ReadBytes(4) == "OggS"
                                           ? tr("This kind of Ogg file cannot be read.")
                                           : tr("This is not an Ogg Vorbis file."));
    }
    const vorbis_info &info = *ov_info(&_vorbis, 0);
    _quality = QMSoundQuality(double(info.rate), 4, info.channels > MostChannels ? 2 : info.channels);

    const vorbis_comment &block = *ov_comment(&_vorbis, 0);
    std::vector<QByteArray> comments;
    for (int i = 0; i < block.comments; i++)
        comments.emplace_back(block.user_comments[i], block.comment_lengths[i]);
    readVorbisComments(comments, _quality.rate(), metadata);
    if (const auto sound = OggSound::read(_file.GetFileRec().GetFullName()))
        for (const FilePart part : sound->others)
            notePart(metadata, part);
    metadata[key::Codec] = "Ogg Vorbis";
    metadata[key::BitDepth] = 16; // a default for saving in an uncompressed file
    if (info.bitrate_nominal > 0) {
        metadata[key::BitRate] = int(info.bitrate_nominal / 1000);
        metadata[key::OggType] = int(COggEncoder::VariableBitRate);
    }
    if (const std::optional<int> quality = COggEncoder::qualityOf(info)) {
        metadata[key::OggType] = int(COggEncoder::Quality);
        metadata[key::OggQuality] = *quality;
    }
    return _quality;
}

std::optional<SoundPieces> COggDecoder::pieces() const {
    return vorbisPieces(_file.GetFileRec().GetFullName(), _quality);
}

Result<CSoundDecoder::Block> COggDecoder::ReadBlock() {
    _block.clear();
    _missing = 0;
    while (_block.empty() || _hasHole) {
        float **samples = nullptr;
        int link = _link;
        const int64_t position = ov_pcm_tell(&_vorbis);
        const long frames = ov_read_float(&_vorbis, &samples, MostFrames, &link);
        if (const int code = _file.LastError())
            return platform::errorWithCode(code);
        if (frames == OV_HOLE) {
            // A recorded broadcast may begin anywhere, which isn't damage.
            _hasHole = _link >= 0 || _pages->foundDamage();
            continue;
        }
        if (frames < 0 && _link < 0)
            return platform::errorWithText(tr("The Ogg Vorbis file seems to be damaged."));
        if (_mix && (frames <= 0 || link != _link)) {
            _mix->finish(_block);
            _mix.reset();
            if (std::exchange(_hasHole, false) && frames <= 0)
                _missing = 1; // the number is unknown; between two files, this value has no meaning
        }
        if (frames <= 0) {
            if (_block.empty() && _pages->foundDamage())
                _missing = 1;
            break;
        }
        if (!_mix) {
            const vorbis_info &info = *ov_info(&_vorbis, link);
            _mix.emplace(double(info.rate), info.channels, _quality);
            _link = link;
        }
        _mix->add(samples, frames, _block);
        if (_hasHole)
            measureHole(ov_pcm_tell(&_vorbis) - position - frames);
    }
    return std::as_bytes(std::span(_block));
}

/// Calculates the missing frames when the position jumps. Only the last packet of a page has a position.
void COggDecoder::measureHole(int64_t jump) {
    if (jump > 0)
        _missing = std::llround(double(jump) * _quality.rate() / double(ov_info(&_vorbis, _link)->rate));
    _hasHole = jump <= 0 && int64_t(_block.size()) < MostOnPage * _quality.channels();
}
