#pragma once

#include "platform/base/Result.h"

class QMAudioSource;
class QMProcessing;
class QMSoundSelection;
class QMTrack;

/// Replaces a range of a track by what a source makes of it, as one undo step that has the source's name.
/// Changes nothing on failure.
///
/// This is the one road from an effect to an edit, for commands, previews that are kept, repeated actions and
/// batches alike. The caller has access to the track, and knows the range from when the user asked.
platform::Result<> applyToTrack(QMAudioSource &source, QMTrack &track, const QMSoundSelection &range,
                                QMProcessing &task);
