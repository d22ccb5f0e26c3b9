#pragma once

#include <QByteArray>
#include <QMap>
#include <functional>
#include <optional>

/// Separates a station's data into sound and titles. It can be fed with pieces of any length.
class IcyStream {
public:
    using Headers = QMap<QByteArray, QByteArray>; ///< the names are in lower case
    explicit IcyStream(const Headers &headers);
    /// Returns the headers of the server's answer, and those that some servers send at the beginning of the
    /// data.
    const Headers &headers() const { return _headers; }

    using Take = std::function<void(const QByteArray &bytes)>;
    using TakeTitle = std::function<void(const QString &title)>;
    void feed(const QByteArray &bytes, const Take &take, const TakeTitle &takeTitle);

private:
    void readInterval();
    bool takeHeaders();
    void part(const QByteArray &bytes, const Take &take, const TakeTitle &takeTitle);

    Headers _headers;
    std::optional<QByteArray> _beginning; ///< the first data, until it is clear whether it contains headers
    qsizetype _interval = 0;              ///< the bytes of sound between two titles; 0 if there are no titles
    qsizetype _untilTitle = 0;            ///< the bytes of sound before the next title
    QByteArray _title; ///< one byte with the length in units of 16 bytes, followed by the text
};

/// Decodes a text. If it isn't valid UTF-8, it is read as Windows text, which is the usual alternative.
QString textInIcy(const QByteArray &bytes);
/// Returns the title in a station's text, such as "StreamTitle='A - B';StreamUrl='';", or nullopt if it has
/// none.
std::optional<QString> titleInIcy(const QByteArray &bytes);
