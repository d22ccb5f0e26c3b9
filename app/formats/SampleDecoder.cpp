#include "app/formats/SampleDecoder.h"

#include "app/formats/SampleCodes.h"
#include "platform/audio/SampleConversion.h"

#include <algorithm>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
}

using platform::AudioBuffers;
using platform::StreamDescription;

/// A codec of libavcodec.
class SampleDecoder::Codec {
public:
    /// None: there is no such codec, or it refuses the format.
    static std::unique_ptr<Codec> create(const StreamDescription &format) {
        const AVCodecID id = format.formatId == ImaAdpcm         ? AV_CODEC_ID_ADPCM_IMA_WAV
                             : format.formatId == AppleAdpcm     ? AV_CODEC_ID_ADPCM_IMA_QT
                             : format.formatId == MicrosoftAdpcm ? AV_CODEC_ID_ADPCM_MS
                                                                 : AV_CODEC_ID_NONE;
        av_log_set_level(AV_LOG_QUIET); // damaged packets are nothing to tell
        const AVCodec *known = avcodec_find_decoder(id);
        auto codec = std::unique_ptr<Codec>(known ? new Codec(known) : nullptr);
        if (!codec || !codec->open(format))
            return nullptr;
        return codec;
    }
    ~Codec() {
        av_frame_free(&_frame);
        av_packet_free(&_packet);
        avcodec_free_context(&_context);
    }
    Codec(const Codec &) = delete;
    Codec &operator=(const Codec &) = delete;

    void decode(const StreamDescription &format, const std::byte *packet, float *to) {
        const int channels = int(format.channels);
        std::fill_n(to, format.framesPerPacket * format.channels, 0.0F);
        std::copy_n(packet, format.bytesPerPacket, reinterpret_cast<std::byte *>(_packet->data));
        if (avcodec_send_packet(_context, _packet) != 0 || avcodec_receive_frame(_context, _frame) != 0)
            return;
        const auto sampleFormat = AVSampleFormat(_frame->format);
        if (av_get_packed_sample_fmt(sampleFormat) != AV_SAMPLE_FMT_S16)
            return;
        const StreamDescription decoded = StreamDescription::interleaved(format.rate, channels, 16)
                                              .withInterleaving(!av_sample_fmt_is_planar(sampleFormat));
        const int64_t frames = std::min<int64_t>(_frame->nb_samples, format.framesPerPacket);
        AudioBuffers samples;
        for (int i = 0; i < decoded.bufferCount(); i++)
            samples.add({reinterpret_cast<std::byte *>(_frame->extended_data[i]),
                         frames * decoded.bytesPerFrame, channels / decoded.bufferCount()});
        convertSamples(decoded, samples, StreamDescription::interleaved(format.rate, channels, 32),
                       {to, frames * channels * 4, channels}, frames);
    }

private:
    explicit Codec(const AVCodec *codec) : _context(avcodec_alloc_context3(codec)) {}

    bool open(const StreamDescription &format) {
        _context->sample_rate = int(format.rate);
        _context->block_align = int(format.bytesPerPacket);
        _context->bits_per_coded_sample = 4;
        av_channel_layout_default(&_context->ch_layout, int(format.channels));
        return avcodec_open2(_context, nullptr, nullptr) == 0 &&
               av_new_packet(_packet, int(format.bytesPerPacket)) == 0;
    }

    AVCodecContext *_context;
    AVPacket *_packet = av_packet_alloc();
    AVFrame *_frame = av_frame_alloc();
};

SampleDecoder::SampleDecoder(const StreamDescription &format, std::unique_ptr<Codec> codec) :
    _format(format), _codec(std::move(codec)) {}
SampleDecoder::SampleDecoder(SampleDecoder &&) noexcept = default;
SampleDecoder::~SampleDecoder() = default;

StreamDescription SampleDecoder::packets(uint32_t format, double rate, int channels, int bytes, int frames) {
    StreamDescription description;
    description.rate = rate;
    description.formatId = format;
    description.bytesPerPacket = uint32_t(bytes);
    description.framesPerPacket = uint32_t(std::max(frames, 0));
    description.bytesPerFrame = frames == 1 ? uint32_t(bytes) : 0;
    description.channels = uint32_t(channels);
    return description;
}

std::optional<SampleDecoder> SampleDecoder::create(const StreamDescription &format) {
    if (format.formatId == ALaw || format.formatId == MuLaw || canConvertSamples(format))
        return SampleDecoder(format, nullptr);
    if (std::unique_ptr<Codec> codec = Codec::create(format))
        return SampleDecoder(format, std::move(codec));
    return {};
}

void SampleDecoder::decode(const std::byte *packets, int64_t count, int bits, std::byte *to) {
    const int channels = int(_format.channels);
    const auto wanted = StreamDescription::interleaved(_format.rate, channels, bits);
    auto *floats = reinterpret_cast<float *>(to);
    if (_format == wanted) {
        std::copy_n(packets, count * wanted.bytesPerFrame, to);
    } else if (_format.isPcm()) {
        // The conversion only reads what it gets as its source.
        const AudioBuffers from(const_cast<std::byte *>(packets), count * _format.bytesPerFrame, channels);
        convertSamples(_format, from, wanted, {to, count * wanted.bytesPerFrame, channels}, count);
    } else if (_codec) {
        for (int64_t i = 0; i < count; i++)
            _codec->decode(_format, packets + i * _format.bytesPerPacket,
                           floats + i * _format.framesPerPacket * channels);
    } else {
        decodeSamples(_format.formatId == ALaw ? SampleCode::ALaw : SampleCode::MuLaw, packets, floats,
                      count * channels);
    }
}
