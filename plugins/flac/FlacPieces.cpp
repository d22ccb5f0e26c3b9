#include "plugins/flac/FlacPieces.h"

#include "platform/system/Files.h"

#include <FLAC/stream_decoder.h>
#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>

namespace {

/// The places where pieces meet. In files that were joined, the numbers of frames begin again, so that the
/// library may find one in the wrong part.
class Seams {
public:
    /// Called for the end of a piece, and before the next one. Returns false if they differ.
    bool fit(int64_t frame, FLAC__uint64 byte) {
        const std::lock_guard lock(_mutex);
        return _bytes.try_emplace(frame, byte).first->second == byte;
    }

private:
    std::mutex _mutex;
    std::map<int64_t, FLAC__uint64> _bytes;
};

/// Fails at the first frame that contradicts the file's first block, or isn't at its expected position.
class FlacPieceDecoder : public PieceDecoder {
public:
    FlacPieceDecoder(const QString &path, const QMSoundQuality &quality,
                     const FLAC__StreamMetadata_StreamInfo &info, const std::shared_ptr<Seams> &seams) :
        _quality(quality), _info(info), _seams(seams), _decoder(FLAC__stream_decoder_new()) {
        _failed =
            FLAC__stream_decoder_init_file(_decoder, platform::systemPath(path).constData(), write, nullptr,
                                           fail, this) != FLAC__STREAM_DECODER_INIT_STATUS_OK ||
            !FLAC__stream_decoder_process_until_end_of_metadata(_decoder);
    }
    ~FlacPieceDecoder() override { FLAC__stream_decoder_delete(_decoder); }

    /// The library doesn't report damage in the frame for which it searches. So this searches for the
    /// previous one, which is also checked when the sound before this position is read.
    bool seek(int64_t frame, int64_t) override {
        if (_failed || frame == 0)
            return !_failed;
        _samples.clear();
        _read = 0;
        _position = frame - 1;
        std::byte before[4 * 2];
        return FLAC__stream_decoder_seek_absolute(_decoder, FLAC__uint64(_position)) && read(before, 1);
    }

    bool read(std::byte *to, int64_t frames) override {
        for (size_t bytes = size_t(frames * _quality.sample()); bytes > 0;) {
            if (_read == _samples.size() && !decodeFrame())
                return false;
            const size_t count = std::min(bytes, _samples.size() - _read);
            std::memcpy(to, _samples.data() + _read, count);
            to += count;
            bytes -= count;
            _read += count;
        }
        const int64_t reached = _position - int64_t(_samples.size() - _read) / _quality.sample();
        FLAC__uint64 byte = 0;
        if (!FLAC__stream_decoder_get_decode_position(_decoder, &byte) || !_seams->fit(reached, byte))
            return false;
        return reached < int64_t(_info.total_samples) || (!decodeFrame() && !_failed);
    }

private:
    bool isAtEnd() const {
        return FLAC__stream_decoder_get_state(_decoder) == FLAC__STREAM_DECODER_END_OF_STREAM;
    }
    bool decodeFrame() {
        _samples.clear();
        _read = 0;
        while (_samples.empty() && !_failed && !isAtEnd())
            if (!FLAC__stream_decoder_process_single(_decoder)) // also calls fail, which sets the same flag
                _failed = true;
        return !_samples.empty() && !_failed;
    }

    static FLAC__StreamDecoderWriteStatus write(const FLAC__StreamDecoder *, const FLAC__Frame *frame,
                                                const FLAC__int32 *const channels[], void *data) {
        static_cast<FlacPieceDecoder *>(data)->add(*frame, channels);
        return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
    }
    static void fail(const FLAC__StreamDecoder *, FLAC__StreamDecoderErrorStatus, void *data) {
        static_cast<FlacPieceDecoder *>(data)->_failed = true;
    }

    void add(const FLAC__Frame &frame, const FLAC__int32 *const channels[]) {
        const FLAC__FrameHeader &header = frame.header;
        if (header.sample_rate != _info.sample_rate || header.channels != _info.channels ||
            header.bits_per_sample != _info.bits_per_sample ||
            int64_t(header.number.sample_number) != _position) {
            _failed = true;
            return;
        }
        _position += header.blocksize;
        switch (_quality.bytes()) {
        case 1:
            return interleave<1>(channels, header.blocksize);
        case 2:
            return interleave<2>(channels, header.blocksize);
        default:
            return interleave<3>(channels, header.blocksize);
        }
    }
    template <size_t Bytes> void interleave(const FLAC__int32 *const channels[], size_t frames) {
        const size_t count = _info.channels, start = _samples.size();
        const int unused = int(8 * Bytes - _info.bits_per_sample);
        _samples.resize(start + frames * count * Bytes);
        for (size_t channel = 0; channel < count; channel++) {
            std::byte *to = _samples.data() + start + channel * Bytes;
            for (size_t i = 0; i < frames; i++, to += count * Bytes) {
                const auto sample = FLAC__uint32(channels[channel][i]) << unused;
                std::memcpy(to, &sample, Bytes);
            }
        }
    }

    const QMSoundQuality _quality;
    const FLAC__StreamMetadata_StreamInfo _info;
    const std::shared_ptr<Seams> _seams;
    FLAC__StreamDecoder *const _decoder;
    std::vector<std::byte> _samples; ///< of the last frame
    size_t _read = 0;                ///< how many bytes of them have been read
    int64_t _position = 0;           ///< the position of their end in the sound
    bool _failed = false;
};

} // namespace

std::optional<SoundPieces> flacPieces(const QString &path, const FLAC__StreamMetadata_StreamInfo &info) {
    constexpr unsigned MostBits = 24; // the largest integers that floats can hold
    if (info.total_samples == 0 || info.channels > 2 || info.bits_per_sample > MostBits)
        return {};
    const QMSoundQuality quality(info.sample_rate, int(info.bits_per_sample + 7) / 8, int(info.channels));
    return SoundPieces{quality, int64_t(info.total_samples), [=, seams = std::make_shared<Seams>()] {
                           return std::make_unique<FlacPieceDecoder>(path, quality, info, seams);
                       }};
}
