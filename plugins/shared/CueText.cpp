#include "plugins/shared/CueText.h"

#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"

#include <QRegularExpression>
#include <algorithm>
#include <cmath>

using Markers = QMMarkerList::Markers;

namespace {

constexpr char Head[] = "QMCueHead"; // the key of the metadata for the lines before the first track
constexpr int InSecond = 75;         // time units per second

/// One line, such as "INDEX 01 03:20:15".
struct Line {
    QString text, command;
    QStringList words;

    explicit Line(const QString &line) : text(line.trimmed()), words(text.split(' ', Qt::SkipEmptyParts)) {
        command = words.value(0).toUpper();
    }
    int number() const { return words.value(1).toInt(); }
    double seconds() const {
        const QStringList fields = words.value(2).split(':');
        return fields.value(0).toUInt() * 60.0 + fields.value(1).toUInt() +
               double(fields.value(2).toUInt()) / InSecond;
    }
};

QString timeOf(int64_t position, double rate) {
    const int64_t units = std::llround(double(std::max<int64_t>(position, 0)) * InSecond / rate);
    QStringList fields;
    for (const int64_t field : {units / InSecond / 60, units / InSecond % 60, units % InSecond})
        fields += QString::number(field).rightJustified(2, '0');
    return fields.join(':');
}

/// The data of one track. Of its positions, only the start becomes a marker.
struct Track {
    QMMarker marker;
    QString kind;      ///< such as "AUDIO"
    QStringList lines; ///< except for the positions
    QMap<int, int64_t> places;
    QString recording = {}; ///< the ISRC

    QVariantMap notes() const {
        QVariantMap inside;
        for (const auto &[number, place] : places.asKeyValueRange())
            if (number != 1)
                inside[QString::number(number)] = qint64(place - marker.position);
        return {{"kind", kind}, {"lines", lines}, {"places", inside}, {"recording", recording}};
    }
};

QString titleIn(const Line &line) {
    static const QRegularExpression quotes("^\"+|\"+$");
    return line.text.mid(line.command.size() + 1).trimmed().remove(quotes);
}

void addLine(const Line &line, double rate, Track &track) {
    if (line.command == "INDEX") {
        track.places[line.number()] = std::llround(line.seconds() * rate);
        return;
    }
    if (line.command == "TITLE")
        track.marker.name = titleIn(line);
    if (line.command == "ISRC")
        track.recording = line.words.value(1);
    track.lines += line.text;
}

/// Returns an empty list if the text contains no valid track.
std::vector<Track> tracksIn(const QString &text, double rate, QStringList &head) {
    static const QRegularExpression lineEnd("\\R");
    std::vector<Track> tracks;
    for (const QString &each : text.split(lineEnd, Qt::SkipEmptyParts)) {
        const Line line(each);
        if (line.command == "TRACK")
            tracks.push_back({{QMMarker::nameWithNumber(tracks.size() + 1)}, line.words.value(2), {}, {}});
        else if (tracks.empty())
            head += line.text;
        else if (line.command == "FILE") // times begin at 0 again for each file
            return {};
        else
            addLine(line, rate, tracks.back());
    }
    for (Track &track : tracks)
        track.marker.position = track.places.value(1);
    return tracks;
}

} // namespace

bool readCueText(const QString &text, double rate, Markers &markers, QVariantMap &metadata) {
    QStringList head;
    std::vector<Track> tracks = tracksIn(text, rate, head);
    const bool isWhole = !markers.empty();
    for (size_t i = 0; i < tracks.size(); i++) {
        if (i > 0) // the length of the previous track already shows the pause
            tracks[i].places.remove(0);
        QMMarker &track = tracks[i].marker;
        track.notes[LinesOfTrack] = tracks[i].notes();
        if (i + 1 < tracks.size() && tracks[i + 1].places.contains(0)) // a pause precedes the next track
            track.length = std::max<int64_t>(tracks[i + 1].places[0] - track.position, 0);
        const auto same = std::ranges::find_if(markers, [&](const QMMarker &marker) {
            return std::abs(double(marker.position - track.position)) * InSecond <= rate;
        });
        if (!isWhole) {
            markers.push_back(track);
        } else if (same != markers.end()) {
            same->length = std::max(same->length, track.length);
            same->notes.insert(track.notes);
        }
    }
    metadata[Head] = head;
    return !tracks.empty();
}

QString cueTextFor(const QVariantMap &metadata, double rate) {
    QStringList lines = metadata[Head].toStringList();
    int number = 0;
    int64_t pause = INT64_MAX; // the position of the pause behind the previous track
    for (const QMMarker &marker : markersIn(metadata)) {
        if (!marker.notes.contains(LinesOfTrack))
            continue;
        const QVariantMap notes = marker.notes[LinesOfTrack].toMap();
        lines += QString("  TRACK %1 %2").arg(++number, 2, 10, QChar('0')).arg(notes["kind"].toString());
        for (const QString &line : notes["lines"].toStringList())
            lines += "    " + (Line(line).command == "TITLE" ? "TITLE \"" + marker.name + '"' : line);
        QMap<int, int64_t> places = {{1, marker.position}};
        if (pause < marker.position)
            places[0] = pause;
        for (const auto &[index, place] : notes["places"].toMap().asKeyValueRange())
            places[index.toInt()] = marker.position + place.toLongLong();
        for (const auto &[index, place] : places.asKeyValueRange())
            lines += QString("    INDEX %1 %2").arg(index, 2, 10, QChar('0')).arg(timeOf(place, rate));
        pause = marker.length > 0 ? marker.position + marker.length : INT64_MAX;
    }
    return number > 0 ? lines.join('\n') + '\n' : QString();
}
