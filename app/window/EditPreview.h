#pragma once

#include <memory>

class QMAudioSource;
class QMTrack;

// What lets the user hear an edit before it is made. "QMEditPreviewSize" says how many seconds of it.

/// A short piece of what is selected: its beginning or its end.
std::shared_ptr<QMAudioSource> selectionPreview(const QMTrack &track, bool end);

/// What lies around the selection, with it or as if it were deleted.
std::shared_ptr<QMAudioSource> editPreview(const QMTrack &track, bool withoutSelection);
