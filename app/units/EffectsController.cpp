#include "app/units/EffectsController.h"

#include "app/units/OpenUnit.h"
#include "framework/playback/QMPlayer.h"
#include "framework/sources/QMEffectChain.h"

#include <QLayout>

void EffectsController::setTrack(const std::shared_ptr<QMTrack> &track) {
    QMEffectController::setTrack(track);
    _chain = nullptr;
    followEffects();
}

void EffectsController::fitContent() {
    layout()->activate();
    resize(sizeHint());
}

void EffectsController::followUnit(const OpenUnit &unit) {
    connect(&unit, &OpenUnit::opened, this, &EffectsController::settingsCompleted);
    connect(&unit, &OpenUnit::settingsCompleted, this, &EffectsController::settingsCompleted);
    connect(&unit, &OpenUnit::settingsChanged, this, &EffectsController::followEffects);
}

void EffectsController::followEffects() {
    settingsChanged();
    if (!track() || (_chain && _chain->follow(effects())))
        return;
    const bool wasPlaying = player() && player()->isPlaying(), bypass = player() && player()->bypass();
    _chain = std::make_shared<QMEffectChain>(effects());
    _chain->setGoesOn(true);
    _chain->setBypass(bypass);
    setPlayerWithSource(_chain);
    if (wasPlaying)
        play();
}
