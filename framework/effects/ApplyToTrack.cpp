#include "framework/effects/ApplyToTrack.h"

#include "framework/effects/RenderedSound.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundMixing.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/services/QMTaskSplitter.h"
#include "framework/sources/QMEffectSource.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <algorithm>
#include <utility>

using platform::Result;

static Result<QMTrackPiece> generated(QMEffectSource &source, const QMTrack &track,
                                      const QMSoundSelection &range, QMProcessing &task) {
    // An empty track has no channels that could be kept.
    const QMSoundQuality quality = track.sound()->quality();
    const Result<QMSoundData> data = renderedSound(
        source, [&](QMEffectSource &generator) { generator.setSelection(range); },
        track.sound()->length() == 0 ? quality : quality.qualityForSelection(range), task);
    if (!data)
        return data.error();
    return QMTrackPiece{*data};
}

/// Returns the gaps in a range, with their positions in the new sound. If the length of only some channels
/// changes, the gaps are removed, so the clips are merged.
static std::vector<QMGap> gapsFor(const QMTrackPiece &piece, const QMTrack &track,
                                  const QMSoundSelection &range, bool reversed) {
    const bool stretched = piece.length() != range.length();
    if (stretched && piece.data.quality() != track.sound()->quality())
        return {};
    const double ratio = double(piece.length()) / double(range.length());
    std::vector<QMGap> gaps = scaledGaps(track.content().gapsIn(range), ratio, piece.length());
    if (reversed) {
        std::ranges::reverse(gaps);
        for (QMGap &gap : gaps)
            gap.position = piece.length() - gap.end();
    }
    return gaps;
}

static Result<QMTrackPiece> changed(QMEffectSource &source, const QMTrack &track,
                                    const QMSoundSelection &range, int64_t toFade, QMProcessing &task) {
    const QMSoundQuality quality = track.sound()->quality().qualityForSelection(range);
    const QMSoundSelection read =
        track.withSurroundings(range, std::max(toFade, source.context(quality.rate())));
    const auto prepare = [&](QMEffectSource &effect) {
        effect.readFrom(QMSoundReader::readSound(track.sound(), read));
        effect.setSelection(read);
        effect.setMargins(range.start() - read.start(), read.end() - range.end());
    };
    const Result<QMSoundData> data = renderedSound(source, prepare, quality, task);
    if (!data)
        return data.error();

    // The sound, including its context, may have become longer or shorter.
    const double ratio = double(data->length()) / double(source.lengthOf(read.length()));
    const auto made = [&](int64_t frames) { return scaledPosition(source.lengthOf(frames), ratio); };
    const int64_t others = data->length() - made(range.length());
    const int64_t before = std::min(made(range.start() - read.start()), others);
    QMTrackPiece piece{*data, before, others - before};
    if (source.reverses()) {
        // What lies behind the range now comes before it, such as the next drum hit, which a crossfade would
        // let one hear. The end of the range, forwards, leads to the reversed sound as smoothly. A whole clip
        // still begins by itself.
        std::swap(piece.before, piece.after);
        const int64_t lead = read.length() > range.length() ? std::min(toFade, range.length()) : 0;
        const QMSoundData end = track.sound()->data().part(range.end() - lead, range.end());
        piece.data = takeChannels(end, range.mask())
                         .value()
                         .joined(piece.data.part(piece.before, piece.data.length()));
        piece.before = lead;
    }
    piece.gaps = gapsFor(piece, track, range, source.reverses());
    piece.sameSound = true;
    return piece;
}

QMSoundSelection rangeForEffect(const QMTrack &track, const QMSoundSelection &selected) {
    return track.selectionForEffect(selected.forChannels(track.sound()->quality().channels()));
}

QMSoundSelection rangeFor(const QMEffectSource &source, const QMTrack &track,
                          const QMSoundSelection &selected) {
    return source.generates() ? selected.forChannels(track.sound()->quality().channels())
                              : rangeForEffect(track, selected);
}

Result<> applyToTrack(QMEffectSource &source, QMTrack &track, const QMSoundSelection &selected,
                      QMProcessing &task, QMSeams seams) {
    const int channels = track.sound()->quality().channels();
    const QMSoundSelection range = rangeFor(source, track, selected);
    if (range.isEmpty() && !source.generates())
        return {};
    // The other channels have to be copied.
    QMTaskSplitter steps(task, {1, range.numberSelected(channels) < channels ? 0.3 : 0});
    Result<QMTrackPiece> piece =
        source.generates()
            ? generated(source, track, range, steps)
            : changed(source, track, range, seams == QMSeams::Hard ? 0 : track.smartEditLength(), steps);
    if (!piece)
        return piece.error();
    piece->seams = seams;
    steps.startNextTask();
    const QString name = source.effectName();
    try {
        return track.replace(
            range, *piece, name.isEmpty() ? QCoreApplication::translate("Effects", "Effect") : name, &steps);
    } catch (const QMStorageError &error) { // thrown by the crossfades, or by copying the other channels
        return platform::errorWithText(error.what());
    }
}
