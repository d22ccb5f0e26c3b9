#pragma once

#include "platform/desktop/Commands.h"

#include <QAction>

namespace platform {

/// A menu entry or a button that asks for a command.
class CommandAction : public QAction {
public:
    /// The text may hold a mnemonic, and after a tab a key that is only shown.
    CommandAction(QWidget *menuOrToolBar, const QString &text, CommandItem item);

    /// Shows how the command stands: grey or not, its title and its mark.
    void showState();

    const CommandItem &item() const { return _item; }

private:
    CommandTarget *first() const;
    CommandState ask(CommandItem &item) const;
    void showTitle(const QString &title);

    const QString _text;
    CommandItem _item;
};

} // namespace platform
