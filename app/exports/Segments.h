#pragma once

#include "app/document/SoundContents.h"
#include "framework/model/QMMarkerList.h"

/// A stretch of a document's timeline that becomes a file of its own.
struct Segment {
    int64_t start, end; ///< frames
    QString name = {};
    bool operator==(const Segment &) const = default;
};

/// How users want a sound split.
struct Splitting {
    bool atAllMarkers = true; ///< else from those of one colour to those of another
    int startColor = 0, endColor = 0;

    static Splitting chosen();
    /// Each has the name of the marker at which it begins. What lies before the first is in none.
    std::vector<Segment> segmentsOf(QMMarkerList::Markers markers, int64_t length) const;
};

/// A file name for each, with that extension: all differ, and the folder's disk can have them.
QStringList fileNames(const std::vector<Segment> &segments, const QString &extension, const QString &folder);

/// What of a document lies in a segment, counted from its start, with exactly so many frames.
SoundContents contentsOf(const Segment &segment, const SoundContents &document);
