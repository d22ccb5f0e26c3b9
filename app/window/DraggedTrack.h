#pragma once

#include <memory>

class QMimeData;
class QMTrack;

// Dragging tracks within the editor, between all sound windows.

QMimeData *mimeForTrack(const QMTrack &track);
/// Returns null if the data has no track, or the track doesn't exist any more.
std::shared_ptr<QMTrack> trackFromMime(const QMimeData &data);
