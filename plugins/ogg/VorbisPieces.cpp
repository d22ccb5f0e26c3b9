#include "plugins/ogg/VorbisPieces.h"

#include "platform/system/Files.h"
#include "plugins/shared/OggPages.h"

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

/// Counts the streams, because the library treats those with the same number as one, and would omit all but
/// the last. Returns 0 if the end of the file is missing.
int streamsIn(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    OggPages pages(file);
    int streams = 0;
    for (ogg_page page; pages.next(page);)
        streams += ogg_page_bos(&page) ? 1 : 0;
    return endsInsidePage(file) ? 0 : streams;
}

} // namespace

std::optional<SoundPieces> vorbisPieces(const QString &path, const QMSoundQuality &quality) {
    const bool isPlain = quality.channels() <= 2 && streamsIn(path) == 1;
    const int64_t frames = isPlain ? VorbisPieceDecoder(path, quality).length() : 0;
    if (frames == 0)
        return {};
    return SoundPieces{quality, frames, [=] { return std::make_unique<VorbisPieceDecoder>(path, quality); }};
}
