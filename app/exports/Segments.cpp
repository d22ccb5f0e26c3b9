#include "app/exports/Segments.h"

#include "app/document/QMTrackProxy.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/SamplerLoops.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/model/Timeline.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

using Markers = QMMarkerList::Markers;

Splitting Splitting::chosen() {
    const platform::UserDefaults &defaults = platform::UserDefaults::standard();
    return {defaults.boolean("QMAllMarkers"), int(defaults.integer("QMStartColor")),
            int(defaults.integer("QMEndColor"))};
}

std::vector<Segment> Splitting::segmentsOf(Markers markers, int64_t length) const {
    std::ranges::stable_sort(markers, {}, &QMMarker::position);
    const auto isStart = [this](const QMMarker &marker) {
        return atAllMarkers || marker.colorIndex == startColor;
    };
    const auto isEnd = [this](const QMMarker &marker) {
        return atAllMarkers || marker.colorIndex == endColor;
    };
    std::vector<Segment> segments;
    // The search continues here, because with two colours, each end belongs to only one segment.
    auto end = markers.begin();
    for (const QMMarker &start : markers) {
        if (!isStart(start))
            continue;
        end = std::find_if(end, markers.end(), [&](const QMMarker &marker) {
            return isEnd(marker) && marker.position > start.position;
        });
        const Segment segment{start.position, end == markers.end() ? length : end->position, start.name};
        if (!atAllMarkers && end != markers.end())
            ++end;
        if (atAllMarkers && !segments.empty() && segments.back().start == segment.start)
            segments.pop_back(); // if several markers are at the same position, the last one gives the name
        if (segment.start < segment.end)
            segments.push_back(segment);
    }
    return segments;
}

/// Returns a valid file name that is as close as possible to the text.
static QString cleaned(const QString &text, const QString &folder, const QString &otherwise) {
    constexpr qsizetype MostBytes = 230; // leaves room for a number and the extension
    QString name = platform::fileNameFor(text, folder).replace(':', '-');
    name.removeIf([](QChar letter) { return letter.category() == QChar::Other_Control; });
    while (name.startsWith('.')) // otherwise, the file would be hidden
        name.remove(0, 1);
    name = platform::beginningOfName(name.trimmed(), MostBytes);
    return name.isEmpty() ? otherwise : name;
}

QStringList fileNames(const std::vector<Segment> &segments, const QString &extension, const QString &folder) {
    QStringList names;
    QSet<QString> taken;        // without upper and lower case, because some disks don't distinguish them
    QHash<QString, int> counts; // for each name so far
    for (const Segment &segment : segments) {
        const QString name =
            cleaned(segment.name, folder, QMMarker::nameWithNumber(size_t(names.size()) + 1));
        QString candidate;
        do {
            const int count = counts[name]++;
            candidate = count == 0 ? name : name + '-' + QString::number(count);
        } while (taken.contains(candidate.toCaseFolded()));
        taken.insert(candidate.toCaseFolded());
        names += candidate + '.' + extension;
    }
    return names;
}

/// Fills the segment with silence, because a file can't begin or end with a gap.
static void fill(QMTrack &track, int64_t length) {
    const auto insertSilence = [&](int64_t place, int64_t frames) {
        const QMTrackPiece silence{.data = QMSoundData::silence(track.sound()->quality(), frames),
                                   .seams = QMSeams::Hard};
        [[maybe_unused]] const auto done =
            track.replace({place, place}, silence, {}); // this can't be cancelled
    };
    if (const int64_t late = track.offset(); late > 0) {
        insertSilence(0, late);
        track.setOffset(0);
    }
    if (const int64_t frames = track.sound()->length(); frames < length)
        insertSilence(frames, length - frames);
}

/// Returns the markers in a segment. One at its very end belongs to the next segment.
static Markers markersIn(const Segment &segment, const QVariantMap &metadata) {
    Markers markers;
    for (QMMarker marker : markersIn(metadata))
        if (marker.position >= segment.start && marker.position < segment.end) {
            marker.length = std::min(marker.length, segment.end - marker.position);
            marker.position -= segment.start;
            markers.push_back(marker);
        }
    return markers;
}

/// The tags by which databases identify a whole recording. They aren't valid for its parts.
static const QStringList Identifiers = {"MUSICBRAINZTRACKID", "MUSICBRAINZRELEASETRACKID", "ACOUSTIDID",
                                        "ACOUSTIDFINGERPRINT", "UFID"};

SoundContents contentsOf(const Segment &segment, const SoundContents &document) {
    const int64_t length = segment.end - segment.start;
    SoundContents contents = {{}, document.metadata, document.origin, {}, document.encoding};
    for (const auto &track : document.tracks)
        if (track->offset() < segment.end && track->offset() + track->sound()->length() > segment.start)
            contents.tracks.push_back(QMTrackProxy::proxyForTrack(*track, segment.start, segment.end));
    const auto &first = document.tracks.front();
    const QMSoundQuality quality = first->sound()->quality();
    if (contents.tracks.empty()) {
        contents.tracks = {first->duplicateWithSound(QMSound::soundWithQuality(quality))};
        contents.tracks.front()->setOffset(0);
    }
    fill(*contents.tracks.front(), length);

    const Markers markers = markersIn(segment, document.metadata);
    if (segment.start > 0 || segment.end < timelineLength(document.tracks)) {
        removeOwnTexts(contents.metadata, Identifiers);
        contents.metadata.remove(key::Isrc);
    }
    contents.metadata.remove(key::Film); // the picture belongs to the whole film
    setMarkers(contents.metadata, markers);
    if (const auto recording = markers.empty() ? std::nullopt : recordingOf(markers.front()))
        contents.metadata[key::Isrc] = *recording;
    if (contents.metadata.contains(key::TimeReference)) // in seconds after midnight
        contents.metadata[key::TimeReference] =
            contents.metadata[key::TimeReference].toDouble() + double(segment.start) / quality.rate();
    moveLoops(contents.metadata, {segment.end, std::max(segment.end, timelineLength(document.tracks))}, 0,
              quality.rate());
    moveLoops(contents.metadata, {0, segment.start}, 0, quality.rate());
    return contents;
}
