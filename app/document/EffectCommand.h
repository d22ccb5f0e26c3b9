#pragma once

#include "framework/effects/QMBatchActionManager.h"
#include "framework/effects/QMStandardBatchAction.h"
#include "platform/base/FourChars.h"

class QAction;
class QMenu;

/// An effect as users know it: an entry in the menus, a dialog if it has settings, and one undo step. It can
/// be repeated, kept as a favourite, and used in batches. A feature lists its effects:
///
///     EffectCommand::add<QMEchoAction>({"echo:", "class:QMEchoAction", "echoWithSettings:"});
///
/// The command works on the current track, in the background, on what was selected when the user gave it. If
/// it fails, the document's window says so, and the command isn't recorded as done.
struct EffectCommand {
    /// The parts of the menu "Effects", named as in the table of the menus. Entries appear in the order in
    /// which they are added.
    enum Place : uint32_t {
        Nowhere = 0,
        Effects = platform::fourChars("newe"),
        Repair = platform::fourChars("repa"),
        Generators = platform::fourChars("newg"),
    };

    QString name; ///< of the menu command, such as "echo:"
    /// The key under which the command is recorded. Its argument is the action's settings, if there are any.
    /// Commands without a key aren't recorded.
    QString target;
    QString selector;
    /// The submenu that gets the entry; without one, `place` says where the entry goes.
    QMenu *menu = nullptr;
    /// Records only the setting of this name. Several names, separated by spaces, become one argument each.
    QString setting = {};
    Place place = Effects; ///< for a command without a submenu
    /// For a command with several entries: prepares the action for the entry with this tag.
    std::function<void(QMStandardBatchAction &action, int tag)> choose = {};

    /// Adds an effect whose action, a QMStandardBatchAction, is made without arguments. Returns its entry in
    /// the menu, or null if it has none.
    template <class Action> static QAction *add(const EffectCommand &effect) {
        QMBatchActionManager::sharedInstance().registerAction<Action>();
        return add(effect, [] { return std::make_shared<Action>(); });
    }
    /// Adds an effect whose action isn't a step of batches, or is registered as one by the feature itself.
    using Make = std::function<std::shared_ptr<QMStandardBatchAction>()>;
    static QAction *add(const EffectCommand &effect, const Make &make);

    /// Returns a new submenu for effects.
    static QMenu *submenu(const QString &title, Place place = Effects);
};
