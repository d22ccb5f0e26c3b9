#pragma once

#include "framework/model/QMSmartEdits.h"
#include "platform/base/Result.h"

class QMAudioSource;
class QMProcessing;
class QMSoundSelection;
class QMTrack;

/// Replaces a range of a track by what a source makes of it, as one undo step that has the source's name.
/// Changes nothing on failure.
///
/// This is the one road from an effect to an edit, for commands, previews that are kept, repeated actions and
/// batches alike. The caller has access to the track, and knows the range from when the user asked. Where
/// that is empty, an effect changes the clip around it, and a generator puts its sound there. Clips in the
/// range stay parted, and markers and envelopes stay with their sound, also when it gets another length.
platform::Result<> applyToTrack(QMAudioSource &source, QMTrack &track, const QMSoundSelection &range,
                                QMProcessing &task, QMSeams seams = QMSeams::Smart);
