#include "app/effects/QMReverseAction.h"

#include "app/effects/QMReverseEffect.h"
#include "framework/effects/ApplyToTrack.h"

QMReverseAction::QMReverseAction() : QMStandardBatchAction("QMReverseAction", tr("Reverse"), {}) {
    setChannels(1, 2);
}

platform::Result<> QMReverseAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                          QMProcessing &task) const {
    const auto effect = std::make_shared<QMReverseEffect>();
    effect->setEffectName(title());
    return applyToTrack(*effect, track, selected, task);
}
