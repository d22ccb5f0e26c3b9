#include "app/effects/Crossfades.h"

#include "app/document/UndoStep.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMFadingsEffect.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "platform/base/Errors.h"

using platform::Result;

/// What comes into the place of sound that was mixed into the track from a place on. It fades already.
static QMTrackPiece pieceOf(const QMSoundData &data, int64_t mixedInto) {
    return {.data = data, .sameSound = true, .mixedInto = mixedInto, .seams = QMSeams::Hard};
}

/// Puts the second half of a range over the first.
static Result<> crossfade(QMTrack &track, const QMSoundSelection &range, const QString &name,
                          QMProcessing &task) {
    const int64_t length = range.length() / 2;
    QMFadingsEffect::Type curve = QMFadingsEffect().fadingType();
    if (curve != QMFadingsEffect::Linear)
        curve = QMFadingsEffect::Sine;
    const auto mix = QMFadingsEffect::mixFade(track.sound(), range.start(), track.sound(),
                                              range.start() + length, length, curve, &task);
    if (!mix)
        return mix.error();
    return track.replace(range, pieceOf((*mix)->data(), range.start()), name, &task);
}

// --- With what lies beside the selection

QMTransitionAction::QMTransitionAction(Direction direction) :
    QMStandardBatchAction("QMTransitionAction", {}, QVariantMap{{"direction", direction}}) {
    setNeedsStretch();
}

QString QMTransitionAction::title() const {
    return goesLeft() ? tr("Crossfade to the Left") : tr("Crossfade to the Right");
}

Result<> QMTransitionAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                   QMProcessing &task) const {
    const QMSoundSelection range = selected.within(track.sound()->length());
    const int64_t start = goesLeft() ? range.start() - range.length() : range.start();
    const int64_t end = start + 2 * range.length();
    if (start < 0)
        return platform::errorWithText(
            tr("There is too little sound before the selection. As much as is selected is needed."));
    if (end > track.sound()->length())
        return platform::errorWithText(
            tr("There is too little sound after the selection. As much as is selected is needed."));
    return crossfade(track, {start, end}, title(), task);
}

// --- Around a place

QMCrossfadeAction::QMCrossfadeAction() :
    QMTimedFadeAction("QMCrossfadeAction", tr("Crossfade at the Insertion Point"), "QMXFadeSettings") {}

bool QMCrossfadeAction::canChange(const QMTrack &track, const QMSoundSelection &selected) const {
    return track.sound()->length() > 100 && selected.isEmpty();
}

Result<> QMCrossfadeAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                  QMProcessing &task) const {
    const int64_t place = selected.start();
    const int64_t end = track.withSurroundings({place, place}, fadingFrames(track)).end();
    const int64_t start = place - (end - place);
    if (start < 0 || start == end)
        return platform::errorWithText(tr("There is too little sound around the insertion point."));
    return crossfade(track, {start, end}, name(), task);
}

// --- The ends of a loop

QMLoopCrossfadeAction::QMLoopCrossfadeAction() :
    QMTimedFadeAction("QMLoopCrossfadeAction", tr("Loop Crossfade"), "QMSymmetricFadeSettings") {}

Result<> QMLoopCrossfadeAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                      QMProcessing &task) const {
    const QMSoundSelection range = rangeForEffect(track, selected);
    const int64_t start = range.start(), end = range.end(), length = fadingFrames(track);
    if (range.length() < 2 * length)
        return platform::errorWithText(
            tr("The selection has to be at least twice the length of the fading time."));
    QMFadingsEffect::Type curve = QMFadingsEffect().fadingType();
    if (curve == QMFadingsEffect::Exponential)
        curve = QMFadingsEffect::Sine;
    const auto mix =
        QMFadingsEffect::mixFade(track.sound(), end - length, track.sound(), start, length, curve, &task);
    if (!mix)
        return mix.error();

    Result<> done;
    editAsOneStep(track, title(), [&] {
        const QMSoundSelection head(start, start + length), tail(end - length, end);
        done =
            track.replace(head, {.data = (*mix)->data(), .sameSound = true, .seams = QMSeams::Hard}, title());
        if (done)
            done = track.replace(tail, pieceOf(QMSoundData(track.sound()->quality()), start), title());
        track.sound()->setSelection({start, end - length});
    });
    return done;
}
