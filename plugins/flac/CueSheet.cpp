#include "plugins/flac/CueSheet.h"

#include "framework/formats/MetadataMarkers.h"

#include <FLAC/metadata.h>
#include <algorithm>
#include <span>

namespace {

// In metadata: the number of the disc, those of its recordings, and the markers that they became.
constexpr char Disc[] = "QMFlacDisc", Recordings[] = "QMFlacRecordings", Tracks[] = "QMFlacTracks";
constexpr size_t MostTracks = 254;
constexpr int End = 255; ///< the number of the last track, which only has a place

/// An index may begin later than its track, behind a pause.
int64_t startOf(const FLAC__StreamMetadata_CueSheet_Track &track) {
    for (const auto &index : std::span(track.indices, track.num_indices))
        if (index.number == 1)
            return int64_t(track.offset + index.offset);
    return int64_t(track.offset);
}

void setText(char *field, const QByteArray &text, qsizetype most) {
    std::ranges::copy(text.left(most), field);
}

} // namespace

void readCueSheet(const FLAC__StreamMetadata_CueSheet &sheet, QVariantMap &metadata) {
    QMMarkerList::Markers markers;
    QStringList recordings;
    for (const auto &track :
         std::span(sheet.tracks, sheet.num_tracks).first(sheet.num_tracks ? sheet.num_tracks - 1 : 0)) {
        markers.push_back({QMMarker::nameWithNumber(markers.size() + 1), startOf(track)});
        recordings += track.isrc;
    }
    metadata[Disc] = QString(sheet.media_catalog_number);
    metadata[Recordings] = recordings;
    metadata["QMMarkerList"] = metadata[Tracks] =
        platform::archivedValue(std::make_shared<QMMarkerList>(markers));
}

QVariantMap withoutTracks(QVariantMap metadata) {
    const auto tracks = platform::archivedObject<QMMarkerList>(metadata[Tracks]);
    if (tracks && tracks->markers() == markersIn(metadata))
        metadata.remove("QMMarkerList");
    return metadata;
}

FLAC__StreamMetadata *cueSheetFor(const QVariantMap &metadata) {
    const QMMarkerList::Markers markers = markersIn(metadata);
    if (!metadata.contains(Recordings) || markers.empty() || markers.size() > MostTracks)
        return nullptr;
    FLAC__StreamMetadata *block = FLAC__metadata_object_new(FLAC__METADATA_TYPE_CUESHEET);
    FLAC__StreamMetadata_CueSheet &sheet = block->data.cue_sheet;
    setText(sheet.media_catalog_number, metadata[Disc].toString().toLatin1(), 128);
    const QStringList recordings = metadata[Recordings].toStringList();
    FLAC__metadata_object_cuesheet_resize_tracks(block, unsigned(markers.size() + 1));
    for (size_t i = 0; i < markers.size(); i++) {
        FLAC__StreamMetadata_CueSheet_Track &track = sheet.tracks[i];
        track.offset = FLAC__uint64(markers[i].position);
        track.number = FLAC__byte(i + 1);
        if (recordings.size() == qsizetype(markers.size()))
            setText(track.isrc, recordings[qsizetype(i)].toLatin1(), 12);
        FLAC__metadata_object_cuesheet_track_insert_blank_index(block, unsigned(i), 0);
        track.indices[0].number = 1;
    }
    sheet.tracks[markers.size()].number = End;
    return block;
}
