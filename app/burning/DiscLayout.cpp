#include "app/burning/DiscLayout.h"

#include "framework/formats/MetadataMarkers.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <QFile>
#include <algorithm>
#include <cmath>

using Markers = QMMarkerList::Markers;

static QString text(const char *english) { return QCoreApplication::translate("DiscLayout", english); }

int64_t DiscTrack::sectors() const {
    return (end - start + DiscLayout::SectorFrames - 1) / DiscLayout::SectorFrames;
}

namespace {

/// Divides the sound into tracks at its markers.
class Parting {
public:
    Parting(const QVariantMap &settings, int64_t length) :
        _all(settings["allmarkers"].toBool()),
        _startColor(settings["startColor"].toInt()),
        _endColor(settings["endColor"].toInt()),
        _snaps(settings["gaps"].toDouble() < 1),
        _title(settings["title"].toString()),
        _length(length) {}

    std::vector<DiscTrack> tracks(const Markers &markers) {
        for (const QMMarker &marker : markers) {
            if (_isInside && !isEnd(marker)) {
                _track.indexPoints.push_back((marker.position - _track.start) / DiscLayout::SectorFrames);
                continue;
            }
            if (_isInside)
                finish(snapped(marker.position));
            _isInside = _all || marker.colorIndex == _startColor;
            if (_isInside)
                _track = {marker.name, snapped(marker.position), 0};
        }
        if (_isInside)
            finish(_length);
        if (_tracks.empty() && _length > 0)
            _tracks.push_back({_track.name.isEmpty() ? _title : _track.name, 0, _length});
        return _tracks;
    }

private:
    bool isEnd(const QMMarker &marker) const { return _all || marker.colorIndex == _endColor; }

    /// Moves a border to the beginning of a sector, which is necessary if there is no silence between tracks.
    int64_t snapped(int64_t position) const {
        return _snaps ? position - position % DiscLayout::SectorFrames : position;
    }

    void finish(int64_t end) {
        _track.end = std::min(end, _length);
        if (_track.start < _track.end)
            _tracks.push_back(_track);
    }

    const bool _all;
    const int _startColor, _endColor;
    const bool _snaps;
    const QString _title;
    const int64_t _length;
    bool _isInside = false;
    DiscTrack _track = {{}, 0, 0};
    std::vector<DiscTrack> _tracks;
};

} // namespace

DiscLayout DiscLayout::of(const SoundContents &contents, const QVariantMap &settings) {
    const QMTrack &track = *contents.tracks.front();
    return {settings, markersIn(contents.metadata), track.sound()->quality().rate(),
            track.offset() + track.sound()->length()};
}

DiscLayout::DiscLayout(const QVariantMap &wanted, const Markers &original, double rate, int64_t length) :
    settings(wanted) {
    Markers markers = original;
    for (QMMarker &marker : markers)
        marker.position = int64_t(double(marker.position) * Rate / rate);
    std::ranges::stable_sort(markers, {}, &QMMarker::position);
    tracks = Parting(settings, int64_t(std::ceil(double(length) * Rate / rate))).tracks(markers);
}

QString DiscLayout::problem() const {
    constexpr size_t Most = 99;
    constexpr int64_t LeastSectors = 4 * 75;
    if (tracks.size() > Most)
        return text("A disc has room for 99 tracks, and these would be %1.").arg(tracks.size());
    const auto tooShort =
        std::ranges::find_if(tracks, [](const DiscTrack &track) { return track.sectors() < LeastSectors; });
    if (tooShort != tracks.end())
        return text("Each track has to last 4 seconds at least, and '%1' is shorter.").arg(tooShort->name);
    const QByteArray number = settings["mcn"].toByteArray();
    if (settings["hasmcn"].toBool() && (number.size() != 13 || !std::ranges::all_of(number, [](char digit) {
                                            return digit >= '0' && digit <= '9';
                                        })))
        return text("A catalog number has 13 digits.");
    return {};
}

int64_t DiscLayout::pauseSectors() const {
    return int64_t(std::clamp(settings["gaps"].toDouble(), 0.0, 60.0) * 75);
}

int64_t DiscLayout::firstPauseSectors() const {
    constexpr int64_t LeadIn = 2 * 75; // the silence at the beginning of every disc
    return std::max<int64_t>(pauseSectors() - LeadIn, 0);
}

int64_t DiscLayout::placeOf(size_t track) const {
    int64_t place = 0;
    for (size_t before = 0; before < track; before++)
        place += tracks[before].sectors() + pauseSectors();
    return place;
}

int64_t DiscLayout::sectors() const { return placeOf(tracks.size()); }

/// Adds quotation marks. The text must be in Latin-1, the encoding of discs.
static QByteArray quoted(const QByteArray &bytes) {
    QByteArray quoted = "\"";
    for (const char byte : bytes) {
        if (byte == '"' || byte == '\\')
            quoted += '\\';
        if (byte >= ' ' && byte < 0x7F)
            quoted += byte;
        else
            quoted += '\\' + QByteArray::number(uchar(byte), 8).rightJustified(3, '0');
    }
    return quoted + '"';
}

static QByteArray time(int64_t sectors) {
    return QString("%1:%2:%3")
        .arg(sectors / 75 / 60, 2, 10, QChar('0'))
        .arg(sectors / 75 % 60, 2, 10, QChar('0'))
        .arg(sectors % 75, 2, 10, QChar('0'))
        .toLatin1();
}

/// Returns title and performer from the name of a marker.
static std::pair<QString, QString> partsOf(const QString &name, int kind) {
    const auto find = [&](const char *first, const char *otherwise) {
        const qsizetype place = name.indexOf(QLatin1StringView(first));
        return place >= 0 ? place : name.indexOf(QLatin1StringView(otherwise));
    };
    if (kind == 1)
        if (const qsizetype colon = find(": ", ":"); colon > 0)
            return {name.mid(colon + 1).trimmed(), name.left(colon)};
    if (kind == 2 && name.endsWith(')'))
        if (const qsizetype bracket = find(" (", "("); bracket > 0)
            return {name.left(bracket), name.mid(name.indexOf('(', bracket) + 1).chopped(1)};
    return {name, {}};
}

/// Returns the texts of a track or the disc. If one of them has a text, all others need it as well, so none
/// is left out.
QByteArray DiscLayout::texts(const QString &title, const QString &performer) const {
    const QString artist = performer.isEmpty() ? settings["performer"].toString() : performer;
    return " LANGUAGE 0 { TITLE " + quoted(title.toLatin1()) + " PERFORMER " + quoted(artist.toLatin1()) +
           " COMPOSER " + quoted(settings["composer"].toString().toLatin1()) + " }";
}

QByteArray DiscLayout::contents(const QString &soundFile) const {
    constexpr int MostIndexPoints = 98;
    const bool hasTexts = settings["hascdtext"].toBool();
    const bool hasIndexPoints = platform::UserDefaults::standard().boolean("QMCreateIndexPoints");
    QByteArray contents = "CD_DA\n";
    if (settings["hasmcn"].toBool())
        contents += "CATALOG " + quoted(settings["mcn"].toByteArray()) + '\n';
    if (hasTexts)
        contents += "CD_TEXT { LANGUAGE_MAP { 0 : EN }" + texts(settings["title"].toString(), {}) + " }\n";
    int64_t place = 0;
    for (const DiscTrack &track : tracks) {
        contents += "\nTRACK AUDIO\nCOPY\n"; // allows other programs to copy the track
        const auto [title, performer] = partsOf(track.name, settings["marker"].toInt());
        if (hasTexts)
            contents += "CD_TEXT {" + texts(title, performer) + " }\n";
        if (const int64_t pause = place == 0 ? firstPauseSectors() : pauseSectors(); pause > 0)
            contents += "PREGAP " + time(pause) + '\n';
        contents += "FILE " + quoted(QFile::encodeName(soundFile)) + ' ' + time(place) + ' ' +
                    time(track.sectors()) + '\n';
        int64_t last = 0;
        int points = 0;
        for (const int64_t point : track.indexPoints)
            if (hasIndexPoints && point > last && point < track.sectors() && ++points <= MostIndexPoints)
                contents += "INDEX " + time(last = point) + '\n';
        place += track.sectors();
    }
    return contents;
}
