#include "app/radio/IcyStream.h"

#include "platform/base/Text.h"

#include <algorithm>

using platform::Encoding;

static constexpr qsizetype MostHeaders = 10000;

IcyStream::IcyStream(const Headers &headers) : _headers(headers) {
    readInterval();
    if (_interval == 0)
        _beginning.emplace();
}

void IcyStream::readInterval() {
    _interval = std::max<qsizetype>(0, _headers.value("icy-metaint").toLongLong());
    _untilTitle = _interval;
}

/// Reads headers at the beginning of the data. Returns false until it is clear whether there are any.
bool IcyStream::takeHeaders() {
    const QByteArray beginning = _beginning->left(MostHeaders);
    const qsizetype end = beginning.indexOf("\r\n\r\n");
    if (!QByteArray("ICY").startsWith(beginning.left(3)))
        return true;
    if (end < 0)
        return beginning.size() == MostHeaders;
    for (const QByteArray &line : beginning.left(end).split('\n'))
        if (const qsizetype colon = line.indexOf(':'); colon > 0)
            _headers[line.left(colon).toLower()] = line.mid(colon + 1).trimmed();
    readInterval();
    _beginning->remove(0, end + 4);
    return true;
}

void IcyStream::feed(const QByteArray &bytes, const Take &take, const TakeTitle &takeTitle) {
    if (!_beginning)
        return part(bytes, take, takeTitle);
    _beginning->append(bytes);
    if (takeHeaders())
        part(*std::exchange(_beginning, std::nullopt), take, takeTitle);
}

void IcyStream::part(const QByteArray &bytes, const Take &take, const TakeTitle &takeTitle) {
    if (_interval == 0)
        return take(bytes);
    for (qsizetype at = 0; at < bytes.size();) {
        if (_untilTitle > 0) {
            const QByteArray sound = bytes.mid(at, _untilTitle);
            take(sound);
            at += sound.size();
            _untilTitle -= sound.size();
            continue;
        }
        const auto titleBytes = [this] { return _title.isEmpty() ? 1 : 1 + 16 * quint8(_title[0]); };
        const QByteArray more = bytes.mid(at, titleBytes() - _title.size());
        _title += more;
        at += more.size();
        if (_title.size() < titleBytes())
            continue;
        if (const std::optional<QString> title = titleInIcy(_title.mid(1)))
            takeTitle(*title);
        _title.clear();
        _untilTitle = _interval;
    }
}

QString textInIcy(const QByteArray &bytes) {
    const auto text = platform::decodeText(bytes, Encoding::Utf8);
    return text ? *text : platform::decodeText(bytes, Encoding::WindowsLatin1).value_or(QString());
}

std::optional<QString> titleInIcy(const QByteArray &bytes) {
    for (const QString &pair : textInIcy(bytes).split("';")) {
        const qsizetype equals = pair.indexOf("='");
        if (equals >= 0 && pair.left(equals).trimmed().compare("StreamTitle", Qt::CaseInsensitive) == 0)
            return pair.mid(equals + 2);
    }
    return {};
}
