/*
 * Each action here turns the selection into frame ranges, blends two stretches of the same track
 * with QMFadingsEffect and puts the result in place with QMTrack::replace. The selection and
 * insertion point variants only work out a range and share one helper, which overlays its two
 * halves. The loop variant makes three blends first and then writes them as a single undo step,
 * from back to front. Errors travel back as results, and no replacement begins before the blends
 * it needs have succeeded.
 */
#include "app/effects/Crossfades.h"

#include "app/document/UndoStep.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMFadingsEffect.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "platform/base/Errors.h"

using platform::Result;

/// Returns a piece that replaces sound which has been mixed into the track from a position on. As it already
/// fades, its ends aren't smoothed.
static QMTrackPiece pieceOf(const QMSoundData &data, int64_t mixedInto) {
    return {.data = data, .sameSound = true, .mixedInto = mixedInto, .seams = QMSeams::Hard};
}

/// Returns a mix in which the frames at one position fade out while those at another position fade in.
static Result<QMSoundData> mixed(const QMTrack &track, int64_t first, int64_t second, int64_t frames,
                                 QMFadingsEffect::Type curve, QMProcessing *task = nullptr) {
    const auto mix =
        QMFadingsEffect::mixFade(track.sound(), first, track.sound(), second, frames, curve, task);
    if (!mix)
        return mix.error();
    return (*mix)->data();
}

/// Crossfades the first half of a range with the second.
static Result<> crossfade(QMTrack &track, const QMSoundSelection &range, const QString &name,
                          QMProcessing &task) {
    // For a range of 1000 to 2000, length is 500: frames 1000 to 1500 fade out while 1500 to 2000
    // fade in. The 500 mixed frames replace all 1000, so the track becomes 500 frames shorter.
    const int64_t length = range.length() / 2;
    QMFadingsEffect::Type curve = QMFadingsEffect().fadingType();
    // Only a linear curve is kept. Any other curve the user has chosen is replaced by the sine
    // curve.
    if (curve != QMFadingsEffect::Linear)
        curve = QMFadingsEffect::Sine;
    const auto mix = mixed(track, range.start(), range.start() + length, length, curve, &task);
    if (!mix)
        return mix.error();
    return track.replace(range, pieceOf(*mix, range.start()), name, &task);
}

// --- Crossfading the selection with the sound beside it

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
    // To the left, the selection is the half that fades in; to the right, it is the half that
    // fades out. With 300 to 500 selected, left gives the range 100 to 500 and right gives 300 to
    // 700.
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

// --- Crossfading at the insertion point

QMCrossfadeAction::QMCrossfadeAction() :
    QMTimedFadeAction("QMCrossfadeAction", tr("Crossfade at the Insertion Point"), "QMXFadeSettings") {}

bool QMCrossfadeAction::canChange(const QMTrack &track, const QMSoundSelection &selected) const {
    return track.sound()->length() > 100 && selected.isEmpty();
}

Result<> QMCrossfadeAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                  QMProcessing &task) const {
    const int64_t place = selected.start();
    // The range is mirrored around the insertion point, because the helper splits it exactly in
    // the middle. If the place is 5000 and the surroundings end at 5200, the range starts at 4800.
    // If no frames were found behind the place, start equals end and there is nothing to mix.
    const int64_t end = track.withSurroundings({place, place}, fadingFrames(track)).end();
    const int64_t start = place - (end - place);
    if (start < 0 || start == end)
        return platform::errorWithText(tr("There is too little sound around the insertion point."));
    return crossfade(track, {start, end}, name(), task);
}

// --- Crossfading the ends of a loop

QMLoopCrossfadeAction::QMLoopCrossfadeAction() :
    QMTimedFadeAction("QMLoopCrossfadeAction", tr("Loop Crossfade"), "QMSymmetricFadeSettings") {}

// Unlike the other crossfades, this one replaces only the exponential curve and keeps the rest as
// chosen.
static QMFadingsEffect::Type loopCurve() {
    const QMFadingsEffect::Type curve = QMFadingsEffect().fadingType();
    return curve == QMFadingsEffect::Exponential ? QMFadingsEffect::Sine : curve;
}

Result<> QMLoopCrossfadeAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                      QMProcessing &task) const {
    const QMSoundSelection range = rangeForEffect(track, selected);
    const int64_t start = range.start(), end = range.end(), length = fadingFrames(track);
    // The stretch that fades out at the end and the one that fades in at the beginning mustn't
    // overlap, so start + length may not lie behind loopEnd.
    if (range.length() < 2 * length)
        return platform::errorWithText(
            tr("The selection has to be at least twice the length of the fading time."));
    if (length == 0)
        return {};
    const int64_t loopEnd = end - length;
    // With a range of 10000 to 50000 and a length of 2000, loopEnd is 48000. The mix starts with
    // the sound at 48000 and ends with that before 12000. Placed at 10000, it continues what was
    // heard just before the loop jumped back.
    const Result<QMSoundData> joint = mixed(track, loopEnd, start, length, loopCurve(), &task);
    // Playing into the loop or out of it shouldn't cause a jump either. So the sound around the loop fades to
    // what the loop has at its other end.
    const QMSoundSelection around = track.withSurroundings(range, 2 * track.smartEditLength());
    const int64_t before = start - around.start(), after = around.end() - end;
    // This ends with the frames just before loopEnd, which lead into the joint. The mix after it
    // starts with the sound at loopEnd, where the shortened loop stops, and ends with the original
    // surroundings.
    const Result<QMSoundData> in =
        mixed(track, around.start(), loopEnd - before, before, QMFadingsEffect::Linear);
    const Result<QMSoundData> out = mixed(track, loopEnd, end, after, QMFadingsEffect::Linear);
    for (const auto *mix : {&joint, &in, &out})
        if (!*mix)
            return mix->error();

    const auto changed = [](const QMSoundData &data) {
        return QMTrackPiece{.data = data, .sameSound = true, .seams = QMSeams::Hard};
    };
    // The order is from back to front, so that removing the stretch from loopEnd to end doesn't
    // shift positions which are still to be edited. The other two pieces are as long as what they
    // replace.
    const std::pair<QMSoundSelection, QMTrackPiece> edits[] = {
        {{end, around.end()}, changed(*out)},
        {{loopEnd, end}, pieceOf(QMSoundData(joint->quality()), start)},
        {{around.start(), start + length}, changed(in->joined(*joint))},
    };
    Result<> done;
    // After a failed replacement the remaining ones are skipped, and its error is returned below.
    editAsOneStep(track, title(), [&] {
        for (const auto &[stretch, piece] : edits)
            if (done)
                done = track.replace(stretch, piece, title());
        track.sound()->setSelection({start, loopEnd});
    });
    return done;
}
