#include "plugins/mp3/QMMp3StreamDecoder.h"

#include "platform/base/Errors.h"
#include "plugins/shared/MpegFrames.h"

#include <algorithm>
#include <mpg123.h>
#include <utility>

using platform::Result;
using Manager = QMStreamDecoderManager;

/// More than three times the longest frame, so that these bytes contain several frames if they contain any.
static constexpr qsizetype Needed = 8192;
/// Other data may look like a frame, but not like that many that follow one another.
static constexpr int Sure = 3;
/// If no frame comes within that many bytes behind a tag, the stream contains none.
static constexpr qsizetype MostWithoutFrame = 64 * 1024;

/// Servers often send wrong types, so the content decides, unless the type is that of MP3. If a tag with a
/// cover delays the first frame, the answer becomes Perhaps after enough data, or at once if the name ends in
/// "mp3".
Manager::Answer QMMp3StreamDecoder::canDecodeStream(const Manager::Beginning &beginning) {
    if (beginning.type == "audio/mpeg" || beginning.type == "audio/mp3")
        return Manager::Yes;
    const QByteArrayView bytes = beginning.bytes;
    for (qsizetype start = 0; start < std::min(bytes.size(), Needed); start++)
        if (MpegFrame::beginsMp3(bytes.sliced(start), Sure))
            return Manager::Yes;
    return bytes.size() >= 2 * Needed || beginning.hasExtension("mp3") ? Manager::Perhaps
                                                                       : Manager::NeedsMore;
}

void QMMp3StreamDecoder::Delete::operator()(mpg123_handle_struct *decoder) const { mpg123_delete(decoder); }

QMMp3StreamDecoder::QMMp3StreamDecoder() : _decoder(mpg123_new(nullptr, nullptr)) {
    mpg123_handle *decoder = _decoder.get();
    mpg123_param(decoder, MPG123_ADD_FLAGS, MPG123_QUIET | MPG123_FORCE_STEREO, 0);
    // Continues after any damage, because a station never ends.
    mpg123_param(decoder, MPG123_RESYNC_LIMIT, -1, 0);
    mpg123_format_none(decoder);
    const long *rates = nullptr;
    size_t count = 0;
    mpg123_rates(&rates, &count);
    for (size_t i = 0; i < count; i++)
        mpg123_format(decoder, rates[i], MPG123_STEREO, MPG123_ENC_FLOAT_32);
    mpg123_open_feed(decoder);
}

/// Headers of whole files report some constant rates as variable, and stations have no headers, so this
/// compares the frames.
void QMMp3StreamDecoder::noteBitrate() {
    mpg123_frameinfo info;
    if (mpg123_info(_decoder.get(), &info) == MPG123_OK)
        _bitrate = _bitrate.value_or(info.bitrate) == info.bitrate ? info.bitrate : 0;
}

/// Stations are heard from the first place on where frames follow one another.
Result<> QMMp3StreamDecoder::feedData(const QByteArray &bytes, Listener &listener) {
    constexpr qsizetype TagHeaderBytes = 10;
    if (_hasBegun)
        return decode(bytes, listener);
    _beginning += bytes;
    if (!_tag && _beginning.size() < TagHeaderBytes)
        return {};
    const int64_t tag = _tag.value_or(bytesOfLeadingTag(_beginning));
    const auto inTag = std::min<int64_t>(tag, _beginning.size());
    _tag = tag - inTag;
    _beginning.remove(0, inTag);
    for (qsizetype start = 0; start < _beginning.size(); start++) {
        if (MpegFrame::beginsMp3(QByteArrayView(_beginning).sliced(start), Sure)) {
            _hasBegun = true;
            return decode(std::exchange(_beginning, {}).sliced(start), listener);
        }
    }
    const qsizetype passed = std::max<qsizetype>(_beginning.size() - Needed, 0);
    _beginning.remove(0, passed);
    _withoutFrames += passed;
    return _withoutFrames < MostWithoutFrame ? Result<>() : platform::errorWithText("No MPEG frame");
}

Result<> QMMp3StreamDecoder::decode(const QByteArray &bytes, Listener &listener) {
    mpg123_handle *decoder = _decoder.get();
    mpg123_feed(decoder, reinterpret_cast<const unsigned char *>(bytes.constData()), size_t(bytes.size()));
    while (true) {
        unsigned char *samples = nullptr;
        size_t size = 0;
        const int answer = mpg123_decode_frame(decoder, nullptr, &samples, &size);
        if (answer == MPG123_NEW_FORMAT) {
            long rate = 0;
            int channels = 0, encoding = 0;
            mpg123_getformat(decoder, &rate, &channels, &encoding);
            _rate = double(rate);
        } else if (answer == MPG123_NEED_MORE) {
            return {};
        } else if (answer != MPG123_OK) {
            return platform::errorWithText(QString::fromLatin1(mpg123_strerror(decoder)));
        }
        noteBitrate();
        if (size > 0)
            listener.takeSound({reinterpret_cast<const float *>(samples), size / sizeof(float)}, _rate);
    }
}
