#pragma once

#include <QByteArray>
#include <QMap>
#include <functional>
#include <optional>

/// Parts what a station sends into its sound and the titles that lie between. Pieces may end anywhere.
class IcyStream {
public:
    using Headers = QMap<QByteArray, QByteArray>; ///< by their names in small letters
    explicit IcyStream(const Headers &headers);
    /// Those of the server's answer. Some servers send more of them before the sound.
    const Headers &headers() const { return _headers; }

    using Take = std::function<void(const QByteArray &bytes)>;
    using TakeTitle = std::function<void(const QString &title)>;
    void feed(const QByteArray &bytes, const Take &take, const TakeTitle &takeTitle);

private:
    void readInterval();
    bool takeHeaders();
    void part(const QByteArray &bytes, const Take &take, const TakeTitle &takeTitle);

    Headers _headers;
    std::optional<QByteArray> _beginning; ///< while it may still hold headers
    qsizetype _interval = 0;              ///< bytes of sound between titles; 0: there are no titles
    qsizetype _untilTitle = 0;            ///< bytes of sound
    QByteArray _title;                    ///< its length in one byte, in units of 16, and the text
};

/// What isn't in UTF-8 comes from a program for Windows, as a rule.
QString textInIcy(const QByteArray &bytes);
/// In what a station says between the sound, such as "StreamTitle='A - B';StreamUrl='';". Nothing: no title.
std::optional<QString> titleInIcy(const QByteArray &bytes);
