#include "app/radio/StationDirectory.h"

#include "platform/base/Errors.h"
#include "platform/network/Http.h"
#include "platform/system/Files.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QHash>
#include <QSet>
#include <QStandardPaths>
#include <QXmlStreamReader>
#include <algorithm>
#include <map>
#include <optional>
#include <zlib.h>

using platform::Result;

static constexpr size_t FewestInGenre = 4;
static constexpr int LowestBitrate = 17, HighestBitrate = 479; ///< in kbit/s
static constexpr qsizetype ShortestUrl = 7;
static constexpr qint64 Day = 24 * 60 * 60;
/// The greatest accepted sizes in bytes, before and after decompression. Icecast's list has about ten
/// million.
static constexpr qsizetype LongestListing = 50 << 20, LongestUnpacked = 200 << 20;

static QString tr(const char *text) { return QCoreApplication::translate("StationDirectory", text); }

static bool isListedBefore(const Station &a, const Station &b) {
    return a["stream"].toString() < b["stream"].toString();
}

/// Returns the decompressed data, up to the first damage.
static QByteArray unpacked(const QByteArray &bytes) {
    constexpr int Gzip = 16, Step = 1 << 20;
    z_stream stream = {};
    if (!bytes.startsWith("\x1f\x8b") || inflateInit2(&stream, MAX_WBITS + Gzip) != Z_OK)
        return bytes;
    stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(bytes.constData()));
    stream.avail_in = uInt(bytes.size());
    QByteArray unpacked;
    for (int answer = Z_OK; answer == Z_OK && unpacked.size() < LongestUnpacked;) {
        const qsizetype size = unpacked.size();
        unpacked.resize(size + Step);
        stream.next_out = reinterpret_cast<Bytef *>(unpacked.data() + size);
        stream.avail_out = Step;
        answer = inflate(&stream, Z_NO_FLUSH);
        unpacked.chop(stream.avail_out);
    }
    inflateEnd(&stream);
    return unpacked;
}

/// Returns the text of the current element, or nullopt if it has other elements inside.
static std::optional<QString> textAt(QXmlStreamReader &xml) {
    std::optional<QString> text = "";
    while (!xml.atEnd() && xml.readNext() != QXmlStreamReader::EndElement) {
        if (xml.isStartElement()) {
            xml.skipCurrentElement();
            text = std::nullopt;
        } else if (text && !xml.isComment()) {
            *text += xml.text();
        }
    }
    return text;
}

/// Returns the texts of the elements in an entry, with their names as keys. Returns none if the entry has
/// another structure.
static QHash<QString, QString> entryAt(QXmlStreamReader &xml) {
    QHash<QString, QString> texts;
    bool isPlain = true;
    while (xml.readNextStartElement()) {
        const QString name = xml.name().toString();
        const std::optional<QString> text = textAt(xml);
        isPlain = isPlain && text;
        texts[name] = text.value_or("");
    }
    return isPlain ? texts : QHash<QString, QString>();
}

/// Returns an empty station if it can't be played.
static Station stationFrom(const QHash<QString, QString> &entry) {
    static const QHash<QString, QString> formats = {{"audio/mpeg", "Mp3"}, {"application/ogg", "Ogg"}};
    const QString format = formats[entry["server_type"]], url = entry["listen_url"],
                  bitrate = entry["bitrate"];
    const auto end =
        std::ranges::find_if_not(bitrate, [](QChar digit) { return digit >= '0' && digit <= '9'; });
    const int rate = bitrate.left(end - bitrate.begin()).toInt();
    if (format.isEmpty() || url.size() < ShortestUrl || rate < LowestBitrate || rate > HighestBitrate)
        return {};
    return {{"stream", entry["server_name"]},
            {"url", url},
            {"format", format},
            {"bitrate", QString("%1k").arg(rate)}};
}

static void addGenre(Genres &genres, const QString &name, std::vector<Station> stations) {
    std::ranges::stable_sort(stations, isListedBefore);
    genres.push_back({name, std::move(stations)});
}

Result<Genres> genresInListing(const QByteArray &listing) {
    std::map<QString, std::vector<Station>> found;
    QSet<QStringList> known;
    QXmlStreamReader xml(unpacked(listing));
    xml.readNextStartElement(); // the root element
    while (xml.readNextStartElement()) {
        if (xml.name() != u"entry") {
            xml.skipCurrentElement();
            continue;
        }
        const QHash<QString, QString> entry = entryAt(xml);
        const QString genre = entry["genre"];
        const Station station = xml.hasError() || genre.isEmpty() ? Station() : stationFrom(entry);
        const QStringList quality = {genre, station["stream"].toString(), station["format"].toString(),
                                     station["bitrate"].toString()};
        if (station.isEmpty() || known.contains(quality))
            continue;
        known.insert(quality);
        found[genre].push_back(station);
    }
    if (found.empty())
        return platform::errorWithText(tr("The directory does not answer."));

    Genres genres;
    std::vector<Station> others;
    for (auto &[name, stations] : found) {
        if (stations.size() < FewestInGenre || name == "other")
            std::ranges::move(stations, std::back_inserter(others));
        else
            addGenre(genres, name, std::move(stations));
    }
    if (!others.empty())
        addGenre(genres, "other", std::move(others));
    return genres;
}

static Result<Genres> genresInFile(const QString &path) {
    const auto listing = platform::readFile(path);
    return listing ? genresInListing(*listing) : listing.error();
}

/// Downloads the list, with https if the server supports it.
static Result<QByteArray> downloadListing() {
    const QUrl url(tr("Icecast backup"));
    QUrl secure = url;
    secure.setScheme("https");
    const auto listing = platform::download({secure}, LongestListing);
    return listing ? listing : platform::download({url}, LongestListing);
}

Result<Genres> fetchStationDirectory() {
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::CacheLocation);
    const QString copy = folder + "/Stations.xml";
    if (QFileInfo(copy).lastModified().secsTo(QDateTime::currentDateTime()) < Day)
        if (auto genres = genresInFile(copy))
            return genres;
    const auto listing = downloadListing();
    const auto genres = listing ? genresInListing(*listing) : Result<Genres>(listing.error());
    if (!genres) {
        auto old = genresInFile(copy);
        return old ? old : genres;
    }
    QDir().mkpath(folder);
    (void)platform::writeFile(copy, *listing); // if this fails, the list is downloaded again the next time
    return genres;
}
