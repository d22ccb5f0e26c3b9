#pragma once

#include "framework/model/QMSmartEdits.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/base/Result.h"

class QMEffectSource;
class QMProcessing;
class QMTrack;

/// What effects change of a track where that is selected: where nothing is, the clip around that place.
QMSoundSelection rangeForEffect(const QMTrack &track, const QMSoundSelection &selected);
/// The same for any source, and what it plays as a preview. A generator puts its sound there and nowhere
/// else.
QMSoundSelection rangeFor(const QMEffectSource &source, const QMTrack &track,
                          const QMSoundSelection &selected);

/// Replaces a range of a track by what a source makes of it, as one undo step that has the source's name.
/// Changes nothing on failure.
///
/// This is the one road from an effect to an edit, for commands, previews that are kept, repeated actions and
/// batches alike. The caller has access to the track, and knows what was selected when the user asked. Clips
/// in the range stay parted, and markers and envelopes stay with their sound, also when it gets another
/// length.
platform::Result<> applyToTrack(QMEffectSource &source, QMTrack &track, const QMSoundSelection &selected,
                                QMProcessing &task, QMSeams seams = QMSeams::Smart);
