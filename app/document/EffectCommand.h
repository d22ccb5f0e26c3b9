#pragma once

#include "framework/effects/QMBatchActionManager.h"
#include "framework/effects/QMStandardBatchAction.h"
#include "platform/base/FourChars.h"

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
    /// The parts of the menu "Effects", by their names in the table of the menus. Entries stand in the order
    /// in which they were added.
    enum Place : uint32_t {
        Nowhere = 0,
        Effects = platform::fourChars("newe"),
        Repair = platform::fourChars("repa"),
        Generators = platform::fourChars("newg"),
    };

    QString command;
    /// The key under which it is recorded; empty: it isn't. Its argument are the action's settings, if it has
    /// any.
    QString target;
    QString selector;
    QMenu *menu = nullptr; ///< the submenu with its entry; without one, the entry stands at the place below
    /// Recorded is only the setting of this name, or several, with a blank between, as an argument each.
    QString setting = {};
    Place place = Effects; ///< for a command without a submenu
    /// For a command with several entries: has the action do what the one with this tag says.
    std::function<void(QMStandardBatchAction &action, int tag)> choose = {};

    /// The action is a QMStandardBatchAction that is made without arguments. Returns the entry in the menu,
    /// or null if it has none.
    template <class Action> static QAction *add(const EffectCommand &effect) {
        QMBatchActionManager::sharedInstance().registerAction<Action>();
        return add(effect, [] { return std::make_shared<Action>(); });
    }
    /// The same, but it is no step of batches, or the feature registers that by itself.
    using Make = std::function<std::shared_ptr<QMStandardBatchAction>()>;
    static QAction *add(const EffectCommand &effect, const Make &make);

    /// Returns a new submenu for effects.
    static QMenu *submenu(const QString &title, Place place = Effects);
};
