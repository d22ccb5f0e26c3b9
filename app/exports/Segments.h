#pragma once

#include "app/document/SoundContents.h"
#include "framework/model/QMMarkerList.h"

/// A range of a document's timeline that is saved as a file of its own.
struct Segment {
    int64_t start, end; ///< in frames
    QString name = {};
    bool operator==(const Segment &) const = default;
};

/// The user's choice of how to split a sound.
struct Splitting {
    bool atAllMarkers = true; ///< otherwise, files begin at markers of one colour and end at those of another
    int startColor = 0, endColor = 0;

    static Splitting chosen();
    /// Returns the segments. Each has the name of the marker at its beginning. The sound before the first
    /// marker is in none of them.
    std::vector<Segment> segmentsOf(QMMarkerList::Markers markers, int64_t length) const;
};

/// Returns a file name with this extension for each segment. All names differ, and are valid on the folder's
/// disk.
QStringList fileNames(const std::vector<Segment> &segments, const QString &extension, const QString &folder);

/// Returns the part of a document within a segment. Its length is exactly that of the segment, and positions
/// count from the segment's start.
SoundContents contentsOf(const Segment &segment, const SoundContents &document);
