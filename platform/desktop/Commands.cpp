#include "platform/desktop/Commands.h"

#include "platform/desktop/Focus.h"
#include "platform/desktop/TextFieldTarget.h"

#include <QApplication>

namespace platform {

namespace {

CommandTarget *application() { return dynamic_cast<CommandTarget *>(QCoreApplication::instance()); }

/// Returns the next widget on the road after this one.
QWidget *around(const QWidget &widget) {
    if (!widget.isWindow())
        return widget.parentWidget();
    if (widget.isModal() || widget.windowType() == Qt::Window)
        return nullptr;
    if (widget.windowType() != Qt::Tool)
        return widget.parentWidget();
    QWidget *front = frontWindow();
    return front && front->focusWidget() ? front->focusWidget() : front;
}

CommandTarget *targetFrom(QWidget *widget) {
    for (; widget; widget = around(*widget))
        if (auto *target = dynamic_cast<CommandTarget *>(widget))
            return target;
    return application();
}

CommandTarget *findTarget(const CommandItem &item, CommandTarget *first) {
    if (item.target)
        return item.target->commands().has(item.command) ? item.target : nullptr;
    while (first && !first->commands().has(item.command))
        first = first->nextTarget();
    return first;
}

CommandState stateWith(CommandTarget *target, CommandItem &item) {
    if (!target)
        return CommandState::Unknown;
    return target->validate(item) ? CommandState::Enabled : CommandState::Disabled;
}

} // namespace

CommandTable &CommandTable::insert(const QString &command, Method method) {
    _methods.insert(command, std::move(method));
    return *this;
}

bool CommandTarget::validate(CommandItem &) { return true; }

CommandTarget *CommandTarget::nextTarget() const {
    if (const auto *widget = dynamic_cast<const QWidget *>(this))
        return targetFrom(around(*widget));
    CommandTarget *last = application();
    return last == this ? nullptr : last;
}

CommandTarget *TextFieldTarget::nextTarget() const { return targetFrom(static_cast<QWidget *>(parent())); }

CommandTarget *firstTarget(QWidget *window) {
    QWidget *widget = Focus::shared().widget(window);
    CommandTarget *field = TextFieldTarget::of(widget);
    return field ? field : targetFrom(widget);
}

QWidget *frontWindow() { return Focus::shared().frontWindow(); }

CommandState commandState(CommandItem &item, CommandTarget *first) {
    return stateWith(findTarget(item, first), item);
}

CommandState perform(CommandItem item, CommandTarget *first) {
    CommandTarget *target = findTarget(item, first);
    const CommandState state = stateWith(target, item);
    if (state == CommandState::Enabled)
        target->commands().call(*target, item);
    return state;
}

} // namespace platform
