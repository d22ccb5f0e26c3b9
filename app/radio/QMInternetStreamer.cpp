#include "app/radio/QMInternetStreamer.h"

#include "app/radio/IcyStream.h"
#include "app/radio/StreamAddress.h"
#include "framework/formats/QMStreamDecoder.h"
#include "platform/base/Errors.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <QHash>
#include <algorithm>
#include <thread>

using namespace std::chrono_literals;
using platform::AudioBuffers;
using platform::Error;
using platform::HttpAnswer;
using platform::Result;
using Milliseconds = std::chrono::milliseconds;

static constexpr Milliseconds Step = 50ms; ///< the greatest delay in noticing the end of a wait
static constexpr Milliseconds ShortestPause = 1s, LongestPause = 15s; ///< between two connections
/// The greatest time without data. A server that was delayed sends everything it missed afterwards.
static constexpr auto LongestRest = 100s;
/// The greatest number of bytes before the first sound.
static constexpr int64_t LongestSilence = 16 * 1024;

static QString tr(const char *text) { return QCoreApplication::translate("QMInternetStreamer", text); }

/// A single connection to a station.
class QMInternetStreamer::Reception : QMStreamDecoder::Listener {
public:
    Reception(QMInternetStreamer &streamer, const Stop &stop) : _streamer(streamer), _stop(stop) {}

    /// Receives the station, and returns why the connection has ended.
    Error run() {
        const auto stopped = [this] { return _stop->load(); };
        const bool wantsTitles = platform::UserDefaults::standard().boolean("QMGetICY");
        // Some stations only send sound to players that they know.
        const platform::HttpRequest request = {
            .url = streamAddress(QUrl(wholeAddress(_streamer._url), QUrl::TolerantMode), stopped),
            .headers = {{"Icy-MetaData", wantsTitles ? "1" : "0"},
                        {"User-Agent", "iTunes/4.6 (Macintosh; N; PPC)"}},
            .longestRest = LongestRest};
        const auto taken = [this](const HttpAnswer &answer, const QByteArray &piece) {
            return take(answer, piece);
        };
        const Result<> received = platform::receive(request, taken, stopped);
        if (received && !_failure && !_decoder)
            chooseDecoder(true);
        if (_failure)
            return *_failure;
        if (!received)
            return received.error();
        if (!_hadSound && (isFinished() || _received > LongestSilence))
            return QMStreamDecoderManager::unknownStream(_beginning.type);
        return platform::errorWithText(isFinished() ? tr("This stream is at its end.")
                                                    : tr("The station has ended the connection."));
    }

    /// Returns whether the station was a file, and has been received completely.
    bool isFinished() const { return _length > 0 && _received == _length; }
    bool hadSound() const { return _hadSound; }

private:
    bool take(const HttpAnswer &answer, const QByteArray &piece) {
        if (!_icy) {
            _icy.emplace(answer.headers);
            _beginning.url = answer.url;
            _length = answer.length;
        }
        _received += piece.size();
        _icy->feed(
            piece, [this](const QByteArray &bytes) { decode(bytes); },
            [this](const QString &title) { takeTitle(title); });
        waitForRoom();
        return !_failure;
    }

    void decode(const QByteArray &bytes) {
        if (_failure)
            return;
        if (_decoder) {
            if (const Result<> fed = _decoder->feedData(bytes, *this); !fed)
                _failure = _hadSound ? fed.error() : QMStreamDecoderManager::unknownStream(_beginning.type);
            return;
        }
        _beginning.bytes += bytes;
        if (_beginning.bytes.size() > _looked * 2)
            chooseDecoder(false);
    }

    void chooseDecoder(bool isWhole) {
        QVariantMap response;
        for (auto header = _icy->headers().begin(); header != _icy->headers().end(); ++header)
            response[header.key()] = textInIcy(*header);
        _streamer.setResponse(response);

        _beginning.type = _icy->headers().value("content-type").toLower().split(';').first().trimmed();
        _beginning.isWhole = isWhole;
        _looked = _beginning.bytes.size();
        auto decoder = QMStreamDecoderManager::sharedInstance().decoderForStream(_beginning);
        if (!decoder)
            _failure = decoder.error();
        else if ((_decoder = std::move(*decoder)))
            decode(std::exchange(_beginning.bytes, {}));
    }

    void takeSound(std::span<const float> samples, double rate) override {
        _hadSound = true;
        tellQuality();
        _streamer._rate = rate;
        const AudioBuffers buffers(const_cast<float *>(samples.data()), int64_t(samples.size_bytes()), 2);
        tell([&](QMStreamerDelegate &delegate) {
            delegate.pushData(_streamer, buffers, int64_t(samples.size() / 2));
        });
    }
    void takeTitle(const QString &title) override {
        tell([&](QMStreamerDelegate &delegate) { delegate.pushTitle(_streamer, title); });
    }
    /// Updates the bit rate. It takes a while until a stream shows that it varies.
    void tellQuality() {
        const int bitrate = _decoder->bitrate();
        if (std::exchange(_toldBitrate, bitrate) == bitrate)
            return;
        const std::lock_guard lock(_streamer._mutex);
        _streamer._format = _decoder->format();
        _streamer._bitrate = bitrate > 0 ? QString("%1k").arg(bitrate) : "VBR";
    }

    template <class F> void tell(const F &function) {
        if (!*_stop)
            _streamer.tellDelegates(function);
    }
    /// Waits while the delegates have no room, because files arrive faster than they are played.
    void waitForRoom() {
        const auto hasRoom = [this] {
            bool hasRoom = true;
            tell([&](const QMStreamerDelegate &delegate) { hasRoom &= delegate.hasRoom(); });
            return hasRoom;
        };
        while (!hasRoom())
            std::this_thread::sleep_for(Step);
    }

    QMInternetStreamer &_streamer;
    const Stop _stop;
    int64_t _length = 0, _received = 0; ///< in bytes; the length is 0 for endless streams
    std::optional<IcyStream> _icy;
    QMStreamDecoderManager::Beginning _beginning;
    qsizetype _looked = 0; ///< the number of bytes when a decoder was last looked for
    std::unique_ptr<QMStreamDecoder> _decoder;
    bool _hadSound = false;
    int _toldBitrate = -1;
    std::optional<Error> _failure;
};

std::shared_ptr<QMInternetStreamer> QMInternetStreamer::streamerForURL(const QString &url) {
    static QHash<QString, std::weak_ptr<QMInternetStreamer>> all;
    std::weak_ptr<QMInternetStreamer> &known = all[url];
    auto streamer = known.lock();
    if (!streamer)
        known = streamer = std::make_shared<QMInternetStreamer>(url);
    return streamer;
}

bool QMInternetStreamer::startStreaming() {
    if (_starts++ > 0)
        return true;
    _stop = std::make_shared<std::atomic<bool>>(false);
    platform::async([self = shared_from_this(), stop = _stop] { self->receive(stop); });
    return true;
}

void QMInternetStreamer::stopStreaming() {
    if (_starts > 0 && --_starts == 0)
        *_stop = true;
}

void QMInternetStreamer::receive(const Stop &stop) {
    Milliseconds pause = ShortestPause;
    while (true) {
        Reception reception(*this, stop);
        const Error problem = reception.run();
        if (*stop || problem.isCancelled()) // the program is ending
            return;
        tellDelegates([&](QMStreamerDelegate &delegate) { delegate.reportError(*this, problem); });
        if (reception.isFinished())
            return;
        pause = reception.hadSound() ? ShortestPause : std::min(2 * pause, LongestPause);
        for (Milliseconds waited(0); waited < pause && !*stop; waited += Step)
            std::this_thread::sleep_for(Step);
    }
}

QString QMInternetStreamer::format() const {
    const std::lock_guard lock(_mutex);
    return _format;
}

QString QMInternetStreamer::bitrate() const {
    const std::lock_guard lock(_mutex);
    return _bitrate;
}
