#pragma once

#include "framework/model/QMSmartEdits.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/base/Result.h"

class QMEffectSource;
class QMProcessing;
class QMTrack;

/// Returns the range of a track that an effect changes: the selection, or if it is empty, the clip around its
/// position.
QMSoundSelection rangeForEffect(const QMTrack &track, const QMSoundSelection &selected);
/// Returns the range that a source changes, and plays as a preview. For a generator, this is exactly the
/// selection.
QMSoundSelection rangeFor(const QMEffectSource &source, const QMTrack &track,
                          const QMSoundSelection &selected);

/// Replaces a range of a track by the output of a source, as one undo step with the source's name. Changes
/// nothing on failure.
///
/// All effects edit tracks through this function: commands, previews that are kept, repeated actions and
/// batches. The caller must have access to the track, and passes the selection at the time of the user's
/// request. Clips in the range stay separate, and markers and envelopes stay with their sound, even if its
/// length changes.
platform::Result<> applyToTrack(QMEffectSource &source, QMTrack &track, const QMSoundSelection &selected,
                                QMProcessing &task, QMSeams seams = QMSeams::Smart);
