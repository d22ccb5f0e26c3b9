#pragma once

#include "framework/formats/Cid3Header.h"
#include "framework/model/QMMarkerList.h"

// Converts chapters, in which players show the markers of a sound. The positions of these markers are in
// milliseconds; they have no colours, and links are their only notes.

QMMarkerList::Markers markersFromChapters(const Cid3Tag::Frames &frames);

/// Returns whether any chapter has a picture.
bool haveChapterPictures(const Cid3Tag::Frames &frames);

struct ChapterRules {
    int version;     ///< of the tag
    int64_t length;  ///< of the sound in milliseconds; 0 if unknown
    bool isNewSound; ///< if true, no chapter is kept as it is
};
/// Replaces the chapters of a tag by markers. Chapters that match a marker stay unchanged; changed ones keep
/// their other content, such as pictures.
void putChapters(Cid3Tag::Frames &frames, const QMMarkerList::Markers &markers, const ChapterRules &rules);
