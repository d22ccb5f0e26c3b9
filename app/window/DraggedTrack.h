#pragma once

#include <memory>

class QMimeData;
class QMTrack;

// Tracks that are dragged within the editor, from any sound window to any other.

QMimeData *mimeForTrack(const QMTrack &track);
/// Null: it is none, or has gone meanwhile.
std::shared_ptr<QMTrack> trackFromMime(const QMimeData &data);
