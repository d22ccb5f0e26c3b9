/*
 * Connects the effect actions to the menu and to batch processing. Each command gets a factory
 * instead of a finished action, so actions are created when they are asked for. The fades and the
 * stereo utilities each get a submenu and are also registered as a group for batches. Two entry
 * points exist because the equalizers come between them in the menu.
 */
#include "app/document/EffectCommand.h"
#include "app/effects/Crossfades.h"
#include "app/effects/Fades.h"
#include "app/effects/QMAmplifyAction.h"
#include "app/effects/QMEchoAction.h"
#include "app/effects/QMNormalizeAction.h"
#include "app/effects/QMReverseAction.h"
#include "app/effects/QMSoundTouchAction.h"
#include "app/effects/QMStereoAction.h"
#include "framework/effects/QMFadingsEffect.h"

#include <QMenu>

/// Adds the command of an action that is created with these arguments.
template <class Action, class... Arguments>
static QAction *add(const EffectCommand &command, const Arguments &...arguments) {
    // The arguments are captured by value, because the factory is kept after this call has
    // returned and its references are gone.
    return EffectCommand::add(command, [=] { return std::make_shared<Action>(arguments...); });
}

static void addFades() {
    const QString plug = "object:QMFadingsPlug";
    QMenu *menu = EffectCommand::submenu(QMFadingsAction::tr("Fading"));
    // The user's curve is read inside the factory, so each new action gets the curve that is set
    // at that moment. Reading it outside would freeze the curve at loading time.
    const auto fade = [&](const QString &command, const QString &direction) {
        return EffectCommand::add({command, plug, command, menu}, [=] {
            return std::make_shared<QMFadingsAction>(direction, QMFadingsEffect().fadingType());
        });
    };
    fade("fadeIn:", "in")->setShortcut(QKeySequence("Ctrl+Shift+I"));
    fade("fadeOut:", "out")->setShortcut(QKeySequence("Ctrl+Shift+O"));
    add<QMSymmetricFadeAction>({"symmetricFade:", plug, "symmetricFadeForSettings:", menu});
    add<QMRampAction>({"ramp:", plug, "applyFadingForSettings:", menu});
    // Separates the fades, which keep the length of the track, from the crossfades, which shorten
    // it.
    menu->addSeparator();
    // Both directions share the command "transition:" and are told apart by "direction", the key
    // under which QMTransitionAction stores its argument.
    add<QMTransitionAction>({"leftTransition:", plug, "transition:", menu, "direction"},
                            QMTransitionAction::Left);
    add<QMTransitionAction>({"rightTransition:", plug, "transition:", menu, "direction"},
                            QMTransitionAction::Right);
    add<QMCrossfadeAction>({"crossfade:", plug, "crossfadeWithDuration:", menu, "duration"});
    EffectCommand::add<QMLoopCrossfadeAction>(
        {"loopCrossfade:", plug, "applyCrossfadeToFront:", menu, "duration"});

    using Batches = QMBatchActionManager;
    // In batches the curve is always linear, whatever the user has chosen for the menu commands.
    // The crossfades aren't part of this group.
    Batches::sharedInstance().registerAction(
        {.title = QMFadingsAction::tr("Fade In/Out"),
         .subActions = {Batches::action<QMFadingsAction>(QString("in"), QMFadingsEffect::Linear),
                        Batches::action<QMFadingsAction>(QString("out"), QMFadingsEffect::Linear),
                        Batches::action<QMSymmetricFadeAction>(), Batches::action<QMRampAction>()}});
}

/// Adds the effects that are above the equalizers in the menu.
void loadEffects() {
    EffectCommand::add<QMAmplifyAction>({"amplify:", "class:QMAmplifyAction", "amplifyWithSettings:"})
        ->setShortcut(QKeySequence("Ctrl+Shift+A"));
    EffectCommand::add<QMEchoAction>({"echo:", "class:QMEchoAction", "echoWithSettings:"});
    EffectCommand::add<QMNormalizeAction>(
        {"normalize:", "object:QMNormalizePlug", "normalizeFrontWithSettings:"});
    addFades();
}

/// Adds the effects that are below the equalizers.
void loadStereoEffects() {
    using Type = QMStereoAction::Type;
    // The title names both the submenu and the batch group, so they can't drift apart.
    const QString plug = "object:QMStereoPlug", title = QMStereoAction::tr("Stereo Utilities");
    QMenu *menu = EffectCommand::submenu(title);
    add<QMStereoAction>({"channelSwap:", plug, "channelSwap:", menu}, Type::SwapChannels);
    add<QMStereoAction>({"phase:", plug, "phase:", menu}, Type::InvertPhase);
    add<QMStereoAction>({"balance:", plug, "applyBalance:", menu, "balance"}, Type::Balance);
    using Batches = QMBatchActionManager;
    // These are the same three types as in the submenu. A type that is added to one list has to be
    // added to the other as well.
    Batches::sharedInstance().registerAction(
        {.title = title,
         .subActions = {Batches::action<QMStereoAction>(Type::SwapChannels),
                        Batches::action<QMStereoAction>(Type::InvertPhase),
                        Batches::action<QMStereoAction>(Type::Balance)}});

    // Without a menu argument, these two stay outside the stereo submenu.
    EffectCommand::add<QMReverseAction>({"reverse:", "object:QMReverseEffect", "reverseFront"});
    EffectCommand::add<QMSoundTouchAction>({"soundTouch:", "object:QMSoundTouchPlug", "applySoundTouch:"});
}
