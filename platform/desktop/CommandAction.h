#pragma once

#include "platform/desktop/Commands.h"

#include <QAction>

namespace platform {

/// A menu entry or button that performs a command.
class CommandAction : public QAction {
public:
    /// The text may contain a mnemonic, and after a tab a key that is only displayed.
    CommandAction(QWidget *menuOrToolBar, const QString &text, CommandItem item);

    /// Updates the entry: whether it is enabled, its title and its check mark.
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
