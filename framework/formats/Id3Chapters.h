#pragma once

#include "framework/formats/Cid3Header.h"
#include "framework/model/QMMarkerList.h"

// Chapters, by which players know the markers of a sound. These count milliseconds here, and have no colours,
// and of notes only links.

QMMarkerList::Markers markersFromChapters(const Cid3Tag::Frames &frames);

/// Returns whether players show pictures with some of them.
bool haveChapterPictures(const Cid3Tag::Frames &frames);

struct ChapterRules {
    int version;     ///< of the tag
    int64_t length;  ///< of the sound; 0: not known
    bool isNewSound; ///< no chapter stays as it is
};
/// Makes the markers the chapters of a tag. Chapters that agree with them stay as they are, others keep what
/// else they hold, such as pictures.
void putChapters(Cid3Tag::Frames &frames, const QMMarkerList::Markers &markers, const ChapterRules &rules);
