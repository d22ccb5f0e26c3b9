#include "plugins/flac/CueSheet.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"

#include <QtEndian>
#include <algorithm>
#include <span>

using Markers = QMMarkerList::Markers;
using Track = FLAC__StreamMetadata_CueSheet_Track;

namespace {

// The key of the metadata for data of the sheet about the whole disc. Data about a track is stored in the
// notes of its marker.
constexpr char Disc[] = "QMFlacDisc";

constexpr size_t MostTracks = 254, MostOnDisc = 99;
constexpr int64_t SectorFrames = 588;
constexpr qsizetype LastTrackBytes = 36;

/// Returns the beginning of a track's sound, counted from the start of the track, which may be a pause.
int64_t pauseOf(const Track &track) {
    const std::span indices(track.indices, track.num_indices);
    const auto first = std::ranges::find(indices, 1, &FLAC__StreamMetadata_CueSheet_Index::number);
    return first == indices.end() ? 0 : int64_t(first->offset - indices.front().offset);
}

int64_t startOf(const Track &track) {
    return int64_t(track.offset + (track.num_indices ? track.indices[0].offset : 0)) + pauseOf(track);
}

QVariantMap notesOf(const Track &track) {
    QVariantList parts; // the parts of a long recording, counted from its start
    for (const auto &index : std::span(track.indices, track.num_indices))
        if (index.number > 1)
            parts += qint64(track.offset + index.offset) - startOf(track);
    return {{"recording", QString(track.isrc)},
            {"isData", track.type != 0},
            {"isEmphasised", track.pre_emphasis != 0},
            {"pause", qint64(pauseOf(track))},
            {"parts", parts}};
}

/// A track of the new cue sheet.
struct NewTrack {
    QVariantMap notes;
    int64_t pause = 0, start = 0; ///< the positions of the pause and the sound
    int64_t end = INT64_MAX;

    /// Returns the positions that get an index.
    std::vector<int64_t> places() const {
        std::vector<int64_t> places = {start};
        if (pause < start)
            places.insert(places.begin(), pause);
        for (const QVariant &part : notes["parts"].toList())
            if (const int64_t place = start + part.toLongLong(); place < end)
                places.push_back(place);
        return places;
    }
};

std::vector<NewTrack> tracksFrom(const Markers &markers) {
    std::vector<NewTrack> tracks;
    int64_t end = 0; // the end of the previous track
    for (const QMMarker &marker : markers) {
        if (!marker.notes.contains(TrackOfDisc) || marker.position < 0 || tracks.size() == MostTracks)
            continue;
        const QVariantMap notes = marker.notes[TrackOfDisc].toMap();
        if (tracks.empty())
            end = marker.position - notes["pause"].toLongLong();
        const int64_t pause = std::clamp<int64_t>(end, 0, marker.position);
        if (!tracks.empty())
            tracks.back().end = pause;
        tracks.push_back({notes, pause, marker.position});
        end = marker.length > 0 ? marker.position + marker.length : INT64_MAX;
    }
    return tracks;
}

/// Returns whether the sheet is valid for a disc, whose players count in sectors.
bool fitsDisc(const std::vector<NewTrack> &tracks, double rate, int64_t frames) {
    return rate == 44100 && frames % SectorFrames == 0 && tracks.size() <= MostOnDisc &&
           std::ranges::all_of(tracks, [](const NewTrack &track) {
               return std::ranges::all_of(track.places(),
                                          [](int64_t place) { return place % SectorFrames == 0; });
           });
}

void writeText(CStream &stream, const QString &text, qsizetype bytes) {
    stream.WriteData(text.toLatin1().leftJustified(bytes, '\0', true).constData(), bytes);
}

void writeZeros(CStream &stream, qsizetype bytes) { writeText(stream, {}, bytes); }

void writeTrack(CStream &stream, const NewTrack &track, size_t number) {
    const std::vector<int64_t> places = track.places();
    stream << places.front() << quint8(number);
    writeText(stream, track.notes["recording"].toString(), 12);
    stream << quint8(track.notes["isData"].toBool() << 7 | track.notes["isEmphasised"].toBool() << 6);
    writeZeros(stream, 13);
    stream << quint8(places.size());
    for (quint8 index = places.front() < track.start ? 0 : 1; const int64_t place : places) {
        stream << place - places.front() << index++;
        writeZeros(stream, 3);
    }
}

} // namespace

Markers readCueSheet(const FLAC__StreamMetadata_CueSheet &sheet, QVariantMap &metadata) {
    metadata[Disc] = QVariantMap{{"catalog", QString(sheet.media_catalog_number)},
                                 {"leadIn", qint64(sheet.lead_in)},
                                 {"isDisc", sheet.is_cd != 0}};
    Markers markers;
    for (const Track &track :
         std::span(sheet.tracks, sheet.num_tracks).first(sheet.num_tracks ? sheet.num_tracks - 1 : 0)) {
        if (!markers.empty() && pauseOf(track) > 0)
            markers.back().length = startOf(track) - pauseOf(track) - markers.back().position;
        markers.push_back({QMMarker::nameWithNumber(markers.size() + 1),
                           startOf(track),
                           0,
                           0,
                           {{TrackOfDisc, notesOf(track)}}});
    }
    return markers;
}

QByteArray cueSheetFor(const QVariantMap &metadata, double rate, int64_t frames) {
    const std::vector<NewTrack> tracks = tracksFrom(markersIn(metadata));
    if (!metadata.contains(Disc) || tracks.empty())
        return {};
    const QVariantMap disc = metadata[Disc].toMap();
    const bool isDisc = disc["isDisc"].toBool() && fitsDisc(tracks, rate, frames);
    CIOHandle stream;
    writeText(stream, disc["catalog"].toString(), 128);
    stream << (isDisc ? disc["leadIn"].toLongLong() : 0) << quint8(isDisc << 7);
    writeZeros(stream, 258);
    stream << quint8(tracks.size() + 1);
    for (size_t i = 0; i < tracks.size(); i++)
        writeTrack(stream, tracks[i], i + 1);
    constexpr int EndOfDisc = 170, End = 255;
    stream << frames << quint8(isDisc ? EndOfDisc : End);
    writeZeros(stream, LastTrackBytes - 9);
    return stream.GetDatas();
}

int64_t framesIn(const QByteArray &cueSheet) {
    return cueSheet.size() < LastTrackBytes
               ? 0
               : qFromBigEndian<qint64>(cueSheet.constData() + cueSheet.size() - LastTrackBytes);
}
