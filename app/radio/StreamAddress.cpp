#include "app/radio/StreamAddress.h"

#include "platform/base/Text.h"

#include <QElapsedTimer>
#include <QFileInfo>
#include <QRegularExpression>

using namespace std::chrono_literals;

static constexpr int MostLists = 9; ///< the greatest number of playlists that refer to each other
static constexpr int64_t LongestList = 1 << 20;
static constexpr auto Patience = 15s; ///< for all lists together

static bool hasExtension(const QUrl &url, const QStringList &extensions) {
    return extensions.contains(QFileInfo(url.path()).suffix().toLower());
}

/// Returns an empty address if the text isn't an address on the web.
static QUrl webAddress(const QString &text, const QUrl &base = {}) {
    const QUrl url = base.resolved(QUrl(text.trimmed(), QUrl::TolerantMode));
    return platform::isHttp(url) && !url.host().isEmpty() ? url : QUrl();
}

static const QRegularExpression &newLines() {
    static const QRegularExpression characters("[\\n\\r\\x{85}\\x{2028}\\x{2029}]+");
    return characters;
}

QUrl urlFromPLS(const QString &list) {
    constexpr QLatin1String First("File1=");
    const qsizetype start = list.indexOf(First);
    return start < 0 ? QUrl() : webAddress(list.mid(start + First.size()).section(newLines(), 0, 0));
}

QUrl urlFromM3U(const QString &list, const QUrl &location) {
    for (const QString &line : QString(list).remove(QChar::ByteOrderMark).split(newLines()))
        if (const QString text = line.trimmed(); !text.isEmpty() && !text.startsWith('#'))
            if (const QUrl url = webAddress(text, location); url.isValid())
                return url;
    return {};
}

QString wholeAddress(const QString &typed) {
    const QString address = typed.trimmed();
    return address.isEmpty() || address.contains("://") ? address : "http://" + address;
}

QUrl streamAddress(const QUrl &station, const platform::HttpCancelled &cancelled) {
    QElapsedTimer time;
    time.start();
    const auto isEnough = [&](int64_t, int64_t) { return cancelled() || time.hasExpired(Patience / 1ms); };
    QUrl address = station;
    for (int lists = 0; lists < MostLists; lists++) {
        const bool isPls = hasExtension(address, {"pls"});
        if (!isPls && !hasExtension(address, {"m3u", "m3u8"}))
            break;
        const auto list = platform::download({.url = address, .patience = Patience}, LongestList, isEnough);
        const auto text = list ? platform::decodeText(*list, platform::Encoding::Utf8) : std::nullopt;
        const QUrl found = !text ? QUrl() : isPls ? urlFromPLS(*text) : urlFromM3U(*text, address);
        if (!found.isValid())
            break;
        address = found;
        if (isPls) // the entries of such lists are streams, even if they look like playlists
            break;
    }
    return address;
}
