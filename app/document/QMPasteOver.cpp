#include "app/document/QMPasteOver.h"

#include "framework/effects/QMFadingsEffect.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundMixing.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/playback/QMMixerSource.h"
#include "framework/services/QMTaskSplitter.h"

#include <QCoreApplication>
#include <cmath>

/// Returns the existing frames that a piece of this length covers when it begins at the selection's start.
/// Returns none in a gap.
static QMSoundSelection rangeUnder(const QMTrackContent &content, const QMSoundSelection &selection,
                                   int64_t length) {
    const int64_t start = selection.start();
    const bool outside = content.posInGap(start) || content.frameInGap(start);
    const int64_t end = outside ? start : std::min(start + length, content.clipEnd(start + 1));
    return {start, end, selection.mask()};
}

/// Returns the sound at one level, with fades at both ends from and to the level outside.
static QMMixerSource::Input faded(const std::shared_ptr<QMAudioSource> &source, int64_t length, int64_t in,
                                  int64_t out, double level, double levelOutside) {
    const auto fading = std::make_shared<QMFadingsEffect>(QMFadingsEffect::Linear);
    fading->setSource(source);
    fading->setTotalLength(length);
    fading->setInLength(in);
    fading->setOutLength(out);
    fading->setInAmpl(level);
    fading->setOutAmpl(levelOutside);
    const int channels = int(source->format().channels);
    return {fading, QMSpeakers::forType(0, channels, channels)};
}

platform::Result<> pasteOverRange(QMTrack &track, const QMSoundSelection &wanted, const QMTrackPiece &piece,
                                  const QVariantMap &settings, QMProcessing &task) {
    const QMSoundSelection selection = wanted.forPaste();
    const QMTrackContent content = track.content();
    const QMSoundQuality quality = content.data.quality().qualityForSelection(selection);
    QMTaskSplitter steps(task, 2);
    const auto pasted = QMSound::soundWithData(piece.ownData())->convertToQuality(quality, &steps);
    if (!pasted)
        return pasted.error();
    steps.startNextTask();

    const int64_t length = (*pasted)->length();
    const QMSoundSelection range = rangeUnder(content, selection, length);
    const bool ducks = settings["duck"].toBool();
    const double gain = ducks ? std::pow(10, settings["duckingAmount"].toDouble() / 20) : 1;
    const auto fade = int64_t(settings["duckingDuration"].toDouble() * quality.rate() / 1000);
    // Without ducking, the pasted sound fades for as long as after other edits.
    const int64_t in = ducks ? fade : fadeInLength(piece.before), out = ducks ? fade : piece.after;
    const auto mix = std::make_shared<QMMixerSource>(
        quality.nativeFormat(),
        std::vector{faded(QMSoundReader::readSound(*pasted), length, in, out, 1, 0),
                    faded(QMSoundReader::readSound(track.sound(), range), length, fade, fade, gain, 1)});
    const auto mixed = QMSound::soundFromSource(mix, quality, &steps);
    if (!mixed)
        return mixed.error();

    // Both ends continue the sound beside them.
    const QMTrackPiece result{.data = (*mixed)->data(), .seams = QMSeams::Hard};
    return track.replace(range, result, QCoreApplication::translate("QMClipboardCommands", "Paste Over"),
                         &steps);
}
