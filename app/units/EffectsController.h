#pragma once

#include "app/units/Effects.h"
#include "framework/effects/QMEffectController.h"

class OpenUnit;
class QMEffectChain;

/// A dialog whose preview is processed by effect units.
class EffectsController : public QMEffectController {
public:
    using QMEffectController::QMEffectController;

protected:
    std::shared_ptr<QMEffectSource> preview() override;
    /// Resizes the window to fit its content, even if that needs more than two thirds of the screen, which is
    /// the limit of adjustSize().
    void fitContent();
    /// Returns the effects for the preview, in their order.
    virtual Effects effects() const = 0;
    /// Updates the preview after a change. It continues unless there are other effects, or their order has
    /// changed; then it starts again.
    void followEffects();
    /// Applies changes of an open unit to the preview and the presets.
    void followUnit(const OpenUnit &unit);

private:
    std::shared_ptr<QMEffectChain> _chain; ///< used by the preview
};
