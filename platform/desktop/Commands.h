#pragma once

#include <QHash>
#include <QString>
#include <functional>

class QAction;
class QMenu;
class QWidget;

namespace platform {

class CommandTarget;

/// The request for a command, from a menu entry, a button, a key or a test: perform({.command = "cut:"}).
struct CommandItem {
    QString command = {};
    int tag = 0;
    /// False for buttons, for keys that a window handles itself, and for what the editor does by itself.
    /// Targets may then be stricter.
    bool inMenu = true;
    QString title = {}; ///< plain text; a target may change title and checked in validate()
    bool checked = false;
    CommandTarget *target = nullptr; ///< the only target to ask; if null, the targets on the road are asked
};

/// The state of a command: no target on the road lists it, one lists it but can't do it now, or it can be
/// done.
enum class CommandState { Unknown, Disabled, Enabled };

/// The commands that a class of targets can do: CommandTable(Base::commands()).add("cut:", &Document::cut)… A
/// method may take the item as its argument, for example to read the tag.
class CommandTable {
public:
    template <class T> CommandTable &add(const QString &command, void (T::*method)()) {
        return insert(command, [method](CommandTarget &target, const CommandItem &) {
            (dynamic_cast<T &>(target).*method)();
        });
    }
    template <class T> CommandTable &add(const QString &command, void (T::*method)(const CommandItem &)) {
        return insert(command, [method](CommandTarget &target, const CommandItem &item) {
            (dynamic_cast<T &>(target).*method)(item);
        });
    }

    bool has(const QString &command) const { return _methods.contains(command); }
    void call(CommandTarget &target, const CommandItem &item) const { _methods[item.command](target, item); }

private:
    using Method = std::function<void(CommandTarget &, const CommandItem &)>;
    CommandTable &insert(const QString &command, Method method);

    QHash<QString, Method> _methods;
};

/// A view, window, document or application that can do commands. The first target on the road that lists a
/// command decides about it.
class CommandTarget {
public:
    virtual ~CommandTarget() = default;
    virtual const CommandTable &commands() const = 0;

    /// Returns whether a command can be done now. Called only for listed commands, and often: whenever a menu
    /// opens, and for visible buttons up to twenty times a second.
    virtual bool validate(CommandItem &item);

    /// Returns the target to ask next. For a widget that is its parent. After its window, a dialog continues
    /// with its parent, a palette with the front window, and all others, including modal dialogs, with the
    /// application. A window with a document returns the document.
    virtual CommandTarget *nextTarget() const;
};

/// Returns the beginning of the road: the widget with the focus, in the given window or else in the active
/// one. A text field handles its own editing commands before any other target.
CommandTarget *firstTarget(QWidget *window = nullptr);

/// Returns the window that the user works in. It stays the same while a palette or a dialog has the focus.
QWidget *frontWindow();

/// Returns the state of a command without doing it, and sets the title and the mark of the item to those to
/// show.
CommandState commandState(CommandItem &item, CommandTarget *first = firstTarget());

/// Does a command if it can be done now, and returns the state that it had.
CommandState perform(CommandItem item, CommandTarget *first = firstTarget());

/// Adds a menu entry or a button that performs a command. If a target is given, it must outlive the entry.
///
/// Menu entries are disabled only while their menu is open, because a disabled one ignores its key, and get
/// mnemonics; buttons follow the state of their target by themselves. A plain key that a window handles
/// itself is part of the title: "Play\tSpace".
QAction *addCommand(QWidget *menuOrToolBar, const QString &title, const QString &command, int tag = 0,
                    CommandTarget *target = nullptr);

/// Makes a menu update the state of its entries when it opens, for menus that show the entries of others.
void askWhenOpened(QMenu *menu);

} // namespace platform
