#include "app/generators/QMGeneratorAction.h"

#include "framework/effects/ApplyToTrack.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/sources/QMSoundGenerator.h"

#include <cmath>

QMGeneratorAction::QMGeneratorAction(const Generator &generator) :
    QMStandardBatchAction("QMGeneratorAction", generator.title, generator.defaults), _generator(generator) {}

/// A place has no length that the sound could have.
int64_t QMGeneratorAction::length(const QVariantMap &settings, const QMTrack &track,
                                  const QMSoundSelection &selected) {
    if (settings["dursel"].toBool() && !selected.isEmpty())
        return selected.length();
    return std::llround(settings["duration"].toDouble() * track.sound()->quality().rate());
}

platform::Result<> QMGeneratorAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                            QMProcessing &task) const {
    const QVariantMap map = settings().toMap();
    const QMSoundQuality quality = track.sound()->quality();
    const QMSoundSelection range = selected.forPaste().forChannels(quality.channels());
    const int64_t length = this->length(map, track, range);
    if (!_generator.make) {
        const auto silence = QMSoundData::silence(quality.qualityForSelection(range), length);
        return track.replace(range, QMTrackPiece{silence}, _generator.name, &task);
    }
    const auto generator = _generator.make(map, length);
    generator->setRate(quality.rate());
    generator->setNumChans(range.numberSelected(quality.channels()));
    generator->setEffectName(tr("Generate Sound"));
    return applyToTrack(*generator, track, range, task);
}
