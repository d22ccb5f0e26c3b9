#include "plugins/mp3/Mp3Pieces.h"

#include "platform/system/Files.h"
#include "plugins/shared/MpegFrames.h"

#include <algorithm>
#include <mpg123.h>

namespace {

constexpr int FrameSamples = 1152;
/// After that many frames, the output doesn't depend on where the decoder began.
constexpr long FramesBefore = 16;

/// The positions of frames in a file.
struct FrameIndex {
    std::vector<off_t> places; ///< of the first frame, and of every step-th frame after it
    off_t step = 1;
    int64_t length = 0; ///< of the sound
};

struct Delete {
    void operator()(mpg123_handle *decoder) const { mpg123_delete(decoder); }
};
using Decoder = std::unique_ptr<mpg123_handle, Delete>;

/// Returns null if the file can't be read.
Decoder openFile(const QString &path, const QMSoundQuality &quality) {
    Decoder decoder(mpg123_new(nullptr, nullptr));
    mpg123_handle *handle = decoder.get();
    mpg123_param(handle, MPG123_ADD_FLAGS, MPG123_QUIET, 0);
    mpg123_param(handle, MPG123_RESYNC_LIMIT, MostBetweenFrames, 0);
    mpg123_param(handle, MPG123_INDEX_SIZE, -100, 0); // lets the index grow to any number of frames
    mpg123_param(handle, MPG123_PREFRAMES, FramesBefore, 0);
    mpg123_format_none(handle);
    mpg123_format(handle, long(quality.rate()), quality.channels(), MPG123_ENC_FLOAT_32);
    long rate = 0;
    int channels = 0, encoding = 0;
    const bool isOpen = mpg123_open(handle, platform::systemPath(path).constData()) == MPG123_OK &&
                        mpg123_getformat(handle, &rate, &channels, &encoding) == MPG123_OK;
    return isOpen ? std::move(decoder) : nullptr;
}

/// Returns an index from frames that are known already, or null if the decoder begins with another frame, or
/// finds the end by itself.
std::shared_ptr<FrameIndex> indexFrom(const MpegFrames &frames, mpg123_handle *decoder) {
    if (frames.places.empty() || frames.places.front() != mpg123_framepos(decoder))
        return nullptr;
    const bool tellsLength = frames.info && frames.info->frames > 0;
    if (tellsLength && frames.info->frames != frames.count)
        return nullptr;
    return std::make_shared<FrameIndex>(
        FrameIndex{{frames.places.begin(), frames.places.end()},
                   1,
                   tellsLength ? mpg123_length(decoder) : frames.count * FrameSamples});
}

/// Lets the decoder scan the whole file.
std::shared_ptr<FrameIndex> indexOf(mpg123_handle *decoder) {
    off_t *places = nullptr;
    size_t count = 0;
    const auto index = std::make_shared<FrameIndex>();
    if (mpg123_scan(decoder) != MPG123_OK ||
        mpg123_index(decoder, &places, &index->step, &count) != MPG123_OK)
        return nullptr;
    index->places.assign(places, places + count);
    index->length = mpg123_length(decoder);
    return index;
}

class Mp3PieceDecoder : public PieceDecoder {
public:
    Mp3PieceDecoder(const QString &path, const QMSoundQuality &quality,
                    const std::shared_ptr<FrameIndex> &index) :
        _path(path), _quality(quality), _index(index) {}

    /// The decoder rounds sums differently after an odd number of frames, including those before a jump. So
    /// each piece gets a new decoder, which begins at an even frame.
    bool seek(int64_t frame, int64_t) override {
        const off_t even = frame / FrameSamples / 2 * 2;
        _decoder = openFile(_path, _quality);
        if (!_decoder ||
            mpg123_set_index(_decoder.get(), _index->places.data(), _index->step, _index->places.size()) !=
                MPG123_OK ||
            mpg123_seek_frame(_decoder.get(), even, SEEK_SET) != even)
            return false;
        _position = mpg123_tell(_decoder.get());
        std::vector<std::byte> before(size_t(std::max<int64_t>(frame - _position, 0) * _quality.sample()));
        return _position <= frame && read(before.data(), frame - _position);
    }
    bool read(std::byte *to, int64_t frames) override {
        const auto bytes = size_t(frames * _quality.sample());
        size_t done = 0;
        _position += frames;
        return mpg123_read(_decoder.get(), to, bytes, &done) == MPG123_OK && done == bytes &&
               (_position < _index->length || endsHere());
    }

private:
    bool endsHere() {
        std::byte more[4 * 2];
        size_t done = 0;
        return mpg123_read(_decoder.get(), more, sizeof more, &done) == MPG123_DONE && done == 0;
    }

    const QString _path;
    const QMSoundQuality _quality;
    const std::shared_ptr<FrameIndex> _index;
    Decoder _decoder;
    int64_t _position = 0;
};

} // namespace

std::optional<SoundPieces> mp3Pieces(const QString &path, const QMSoundQuality &quality,
                                     const MpegFrames &frames) {
    const Decoder decoder = openFile(path, quality);
    mpg123_frameinfo info{};
    if (!decoder || mpg123_info(decoder.get(), &info) != MPG123_OK || info.version != MPG123_1_0 ||
        info.layer != 3)
        return {};
    const std::shared_ptr<FrameIndex> known = indexFrom(frames, decoder.get()),
                                      index = known ? known : indexOf(decoder.get());
    if (!index)
        return {};
    return SoundPieces{quality, index->length,
                       [=] { return std::make_unique<Mp3PieceDecoder>(path, quality, index); }};
}
