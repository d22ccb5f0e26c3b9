#include "app/generators/QMGeneratorAction.h"

#include "app/generators/QMGenerator.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/sources/QMSoundGenerator.h"

#include <cmath>

QMGeneratorAction::QMGeneratorAction(const QString &className) :
    QMStandardBatchAction("QMGeneratorAction", {}, QMGenerator::withName(className)->defaults),
    _generator(QMGenerator::withName(className)) {}

QString QMGeneratorAction::title() const { return _generator ? _generator->title : QString(); }
QString QMGeneratorAction::taskName() const { return _generator ? _generator->name : QString(); }
QMSettingsDialog *QMGeneratorAction::makeController() const {
    return _generator->makeController(*_generator);
}

QVariant QMGeneratorAction::recorded() const {
    if (_generator->className.isEmpty())
        return settings();
    return QVariantMap{
        {"generator", _generator->className}, {"settings", settings()}, {"name", _generator->name}};
}

void QMGeneratorAction::setRecorded(const QVariantMap &recorded) {
    if (_generator->className.isEmpty())
        return setSettings(recorded);
    const QString className = recorded["generator"].toString();
    _generator = className.isEmpty() ? nullptr : QMGenerator::withName(className);
    if (!_generator)
        return;
    QVariantMap settings = _generator->defaults;
    settings.insert(recorded["settings"].toMap());
    setSettings(settings);
}

/// Returns the length. "dursel" has no effect if nothing is selected.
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
    if (!_generator->make) {
        const auto silence = QMSoundData::silence(quality.qualityForSelection(range), length);
        return track.replace(range, QMTrackPiece{silence}, _generator->name, &task);
    }
    const auto generator = _generator->make(map, length);
    generator->setRate(quality.rate());
    generator->setNumChans(range.numberSelected(quality.channels()));
    generator->setEffectName(tr("Generate Sound"));
    return applyToTrack(*generator, track, range, task);
}
