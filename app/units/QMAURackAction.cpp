#include "app/units/QMAURackAction.h"

#include "app/units/Effects.h"
#include "app/units/QMAURackController.h"

QMSettingsDialog *QMAURackAction::makeController() const { return new QMAURackController; }

platform::Result<> QMAURackAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                         QMProcessing &task) const {
    Effects effects;
    for (const QVariant &entry : settings().toMap()["effects"].toList())
        effects.push_back(effectFor(entry.toMap()));
    return applyEffects(effects, title(), track, selected, task);
}
