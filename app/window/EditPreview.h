#pragma once

#include <memory>

class QMAudioSource;
class QMTrack;

// Previews of an edit, to be heard before it is made. "QMEditPreviewSize" is the length in seconds of the
// piece, or of the sound on each side of the selection.

/// Returns a short piece from the beginning or the end of the selection.
std::shared_ptr<QMAudioSource> selectionPreview(const QMTrack &track, bool end);

/// Returns the sound around the selection, either with the selection or as if it were deleted.
std::shared_ptr<QMAudioSource> editPreview(const QMTrack &track, bool withoutSelection);
