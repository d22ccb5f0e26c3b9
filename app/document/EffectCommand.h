#pragma once

#include "framework/effects/QMBatchActionManager.h"
#include "framework/effects/QMStandardBatchAction.h"

class QAction;
class QMenu;

/// An effect as the user meets it: an entry in the menus, a dialog where it has settings, one undo step, and
/// something that can be repeated, kept as a favourite and done to many files. A feature lists its effects:
///
///     EffectCommand::add<QMEchoAction>({"echo:", "class:QMEchoAction", "echoWithSettings:"});
///
/// It works on the current track, in the background, on what was selected when it was asked for. A failure is
/// told on the document's window, and not remembered as done.
struct EffectCommand {
    QString command;
    /// The key under which it is recorded; empty: it isn't. Its argument are the action's settings, if it has
    /// any.
    QString target;
    QString selector;
    uint32_t place = 0;    ///< that its entry has in the menus,
    QMenu *menu = nullptr; ///< or the submenu; neither: it stands there already
    /// Recorded is only the setting of this name, or several, with a blank between, as an argument each.
    QString setting = {};
    /// For a command with several entries: has the action do what the one with this tag says.
    std::function<void(QMStandardBatchAction &action, int tag)> choose = {};

    /// The action is a QMStandardBatchAction that is made without arguments. Answers the entry in the menus.
    template <class Action> static QAction *add(const EffectCommand &effect) {
        QMBatchActionManager::sharedInstance().registerAction<Action>();
        return add(effect, [] { return std::make_shared<Action>(); });
    }
    /// The same, but it is no step of batches, or the feature registers that by itself.
    using Make = std::function<std::shared_ptr<QMStandardBatchAction>()>;
    static QAction *add(const EffectCommand &effect, const Make &make);

    /// A new submenu for effects, at a place in the menus.
    static QMenu *submenu(uint32_t place, const QString &title);
};
