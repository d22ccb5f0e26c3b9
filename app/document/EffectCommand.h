#pragma once

#include "framework/effects/QMBatchActionManager.h"
#include "framework/effects/QMStandardBatchAction.h"

/// An effect as the user meets it: an entry in the menus, a dialog where it has settings, one undo step, and
/// something that can be repeated, kept as a favourite and done to many files. A feature lists its effects:
///
///     EffectCommand::add<QMEchoAction>({"echo:", "class:QMEchoAction", "echoWithSettings:"});
///
/// It works on the current track, in the background, on what was selected when it was asked for. A failure is
/// told on the document's window, and not remembered as done.
struct EffectCommand {
    QString command;
    /// The key under which it is recorded. Its argument, where the action has settings, are these.
    QString target;
    QString selector;
    uint32_t place = 0; ///< that its entry has in the menus; 0: it stands there already

    /// The action is a QMStandardBatchAction that is made without arguments.
    template <class Action> static void add(const EffectCommand &effect) {
        QMBatchActionManager::sharedInstance().registerAction<Action>();
        add(effect, [] { return std::make_shared<Action>(); });
    }

private:
    using Make = std::function<std::shared_ptr<QMStandardBatchAction>()>;
    static void add(const EffectCommand &effect, const Make &make);
};
