#pragma once

#include <QHash>
#include <QString>
#include <functional>

class QAction;
class QMenu;
class QWidget;

namespace platform {

class CommandTarget;

/// What asks for a command: a menu entry, a button, a key, a test: perform({.command = "cut:"}).
struct CommandItem {
    QString command = {};
    int tag = 0;
    bool inMenu = true;
    QString title = {}; ///< plain text; a target may change it, and the mark, when it is asked
    bool checked = false;
    CommandTarget *target = nullptr; ///< asked alone; without one the road is taken
};

/// How a command stands: nobody on the road knows it; somebody does, but not now; or it can be done.
enum class CommandState { Unknown, Disabled, Enabled };

/// The commands that a class of targets does: CommandTable(Base::commands()).add("cut:", &Document::cut)…
/// A method may take the item, for its tag.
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

/// A view, window, document or application that does commands. The first on the road that lists a command
/// decides about it.
class CommandTarget {
public:
    virtual ~CommandTarget() = default;
    virtual const CommandTable &commands() const = 0;

    /// Whether it can be done now. Only asked about listed commands, and often: whenever a menu opens, and
    /// for the buttons in sight up to twenty times a second.
    virtual bool validate(CommandItem &item);

    /// Who is asked next. A widget goes on at what holds it. Where its window ends, a dialog goes on at its
    /// parent, a palette at the front window, and everything else, modal dialogs too, at the application.
    /// A window with a document names that.
    virtual CommandTarget *nextTarget() const;
};

/// Where the road begins: at the widget with the focus, in the active window or in the one named. A text
/// field does its own editing commands before anybody else is asked.
CommandTarget *firstTarget(QWidget *window = nullptr);

/// The window that the user works in. It stays the same while a palette or a dialog has the focus.
QWidget *frontWindow();

/// Asks without doing. Title and mark of the item are then those to show.
CommandState commandState(CommandItem &item, CommandTarget *first = firstTarget());

/// Does it if it can be done now, and answers how it stood.
CommandState perform(CommandItem item, CommandTarget *first = firstTarget());

/// Adds a menu entry or a button that asks for a command. Its own target, if it has one, must outlive it.
///
/// Entries are grey only while their menu is open, because a grey one ignores its key, and have letters to
/// choose them by; buttons follow their
/// target's state by themselves. A plain key that a window handles itself stands in the title, "Play\tSpace".
QAction *addCommand(QWidget *menuOrToolBar, const QString &title, const QString &command, int tag = 0,
                    CommandTarget *target = nullptr);

/// For a menu that shows entries of others: has them ask for their state when it opens, too.
void askWhenOpened(QMenu *menu);

} // namespace platform
