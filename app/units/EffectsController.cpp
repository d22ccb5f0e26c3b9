/*
 * Keeps the preview of a dialog in step with its effect units: preview() wraps them in a live
 * chain, and followEffects() lets that chain adapt to a change or starts the preview again with a
 * new one.
 */
#include "app/units/EffectsController.h"

#include "app/units/OpenUnit.h"
#include "framework/playback/QMPlayer.h"
#include "framework/sources/QMEffectChain.h"

#include <QLayout>

std::shared_ptr<QMEffectSource> EffectsController::preview() {
    _chain = std::make_shared<QMEffectChain>(effects());
    _chain->setLive(true);
    // Takes the bypass over from the current player, if there is one, so that a new chain starts
    // in the same state.
    _chain->setBypass(player() && player()->bypass());
    return _chain;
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
    // The track is checked first, because the chain is null until preview() has made one.
    if (!track() || _chain->follow(effects()))
        return;
    // Has to be read before setTrack(), which starts the preview anew.
    const bool wasPlaying = player()->isPlaying();
    setTrack(track());
    if (wasPlaying)
        play();
}
