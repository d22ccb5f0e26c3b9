#pragma once

#include "app/units/Effects.h"
#include "framework/effects/QMEffectController.h"

class OpenUnit;
class QMEffectChain;

/// A dialog whose preview goes through effect units.
class EffectsController : public QMEffectController {
public:
    using QMEffectController::QMEffectController;

protected:
    std::shared_ptr<QMEffectSource> preview() override;
    /// Gives the window the size that its content wants, also beyond the two thirds of the screen at which
    /// adjustSize() stops.
    void fitContent();
    /// Those that are heard, in their order.
    virtual Effects effects() const = 0;
    /// They have changed. The preview goes on, but for other effects, or another order, it begins anew.
    void followEffects();
    /// Has changes of an open unit heard, and the presets know of them.
    void followUnit(const OpenUnit &unit);

private:
    std::shared_ptr<QMEffectChain> _chain; ///< of the preview
};
