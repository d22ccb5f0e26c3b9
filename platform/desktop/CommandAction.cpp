#include "platform/desktop/CommandAction.h"

#include "platform/base/Log.h"
#include "platform/base/Text.h"
#include "platform/desktop/Mnemonics.h"
#include "platform/desktop/Refresh.h"

#include <QMenu>
#include <QRegularExpression>

namespace platform {

namespace {

QString withoutMnemonic(const QString &text) {
    static const QRegularExpression mnemonic("&(.)");
    return QString(text).replace(mnemonic, "\\1");
}

/// Enables all entries, because a disabled one ignores its key, even if the command has become possible
/// since.
void enableAll(const QMenu &menu) {
    for (QAction *action : menu.actions())
        if (dynamic_cast<CommandAction *>(action))
            action->setEnabled(true);
}

void showStates(const QMenu &menu) {
    for (QAction *action : menu.actions())
        if (auto *entry = dynamic_cast<CommandAction *>(action))
            entry->showState();
}

} // namespace

CommandAction::CommandAction(QWidget *menuOrToolBar, const QString &text, CommandItem item) :
    QAction(text, menuOrToolBar), _text(text), _item(std::move(item)) {
    _item.inMenu = qobject_cast<QMenu *>(menuOrToolBar);
    _item.title = withoutMnemonic(text.section('\t', 0, 0));
    connect(this, &QAction::triggered, this, [this] { perform(_item, first()); });
    if (!_item.inMenu)
        connect(&Refresh::shared(), &Refresh::due, this, [this, menuOrToolBar] {
            if (menuOrToolBar->isVisible())
                showState();
        });
}

/// A button applies to its own window, a menu to the front window.
CommandTarget *CommandAction::first() const {
    return firstTarget(_item.inMenu ? nullptr : static_cast<QWidget *>(parent())->window());
}

CommandState CommandAction::ask(CommandItem &item) const {
    try {
        return commandState(item, first());
    } catch (const std::exception &exception) {
        qCWarning(logger) << item.command << "can't tell its state:" << exception.what();
        return CommandState::Disabled;
    }
}

void CommandAction::showState() {
    CommandItem item = _item;
    setEnabled(ask(item) == CommandState::Enabled);
    showTitle(item.title);
    if (item.checked)
        setCheckable(true);
    setChecked(item.checked);
}

void CommandAction::showTitle(const QString &title) {
    if (title == _item.title)
        return setText(_text);
    const qsizetype key = _text.indexOf('\t');
    setText(asTitle(title) + (key < 0 ? QString() : _text.mid(key)));
}

void askWhenOpened(QMenu *menu) {
    if (menu->property("asksWhenOpened").toBool())
        return;
    menu->setProperty("asksWhenOpened", true);
    QObject::connect(menu, &QMenu::aboutToShow, menu, [menu] {
        showStates(*menu);
        addMnemonics(*menu);
    });
    QObject::connect(menu, &QMenu::aboutToHide, menu, [menu] { enableAll(*menu); });
}

QAction *addCommand(QWidget *menuOrToolBar, const QString &title, const QString &command, int tag,
                    CommandTarget *target) {
    auto *action =
        new CommandAction(menuOrToolBar, title, {.command = command, .tag = tag, .target = target});
    menuOrToolBar->addAction(action);
    if (auto *menu = qobject_cast<QMenu *>(menuOrToolBar))
        askWhenOpened(menu);
    return action;
}

} // namespace platform
