#include "platform/desktop/TextFieldTarget.h"

#include <QAbstractScrollArea>
#include <QAbstractSpinBox>
#include <QClipboard>
#include <QComboBox>
#include <QFocusEvent>
#include <QGuiApplication>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QTextEdit>
#include <optional>

namespace platform {

namespace {

bool hasSelection(const QLineEdit &field) { return field.hasSelectedText(); }
bool canUndo(const QLineEdit &field) { return field.isUndoAvailable(); }
bool canRedo(const QLineEdit &field) { return field.isRedoAvailable(); }
void removeSelection(QLineEdit &field) { field.del(); }

template <class TextEdit> bool hasSelection(const TextEdit &field) {
    return field.textCursor().hasSelection();
}
template <class TextEdit> bool canUndo(const TextEdit &field) { return field.document()->isUndoAvailable(); }
template <class TextEdit> bool canRedo(const TextEdit &field) { return field.document()->isRedoAvailable(); }
template <class TextEdit> void removeSelection(TextEdit &field) { field.textCursor().removeSelectedText(); }

bool clipboardHasText() {
    const QMimeData *data = QGuiApplication::clipboard()->mimeData();
    return data && data->hasText();
}

template <class Field> class Target : public TextFieldTarget {
public:
    Target(QWidget *widget, Field &field) : TextFieldTarget(widget), _field(field) {}

    /// A read-only field has no undo steps of its own, so undo and redo are left to the document.
    const CommandTable &commands() const override {
        static const CommandTable reading = CommandTable()
                                                .add("cut:", &Target::cut)
                                                .add("copy:", &Target::copy)
                                                .add("paste:", &Target::paste)
                                                .add("clear:", &Target::clear)
                                                .add("delete:", &Target::clear)
                                                .add("selectAll:", &Target::selectAll);
        static const CommandTable writing =
            CommandTable(reading).add("undo:", &Target::undo).add("redo:", &Target::redo);
        return _field.isReadOnly() ? reading : writing;
    }

    bool validate(CommandItem &item) override {
        if (item.command == "copy:")
            return hasSelection(_field);
        if (item.command == "selectAll:")
            return true;
        if (item.command == "undo:")
            return canUndo(_field);
        if (item.command == "redo:")
            return canRedo(_field);
        if (_field.isReadOnly())
            return false;
        return item.command == "paste:" ? clipboardHasText() : hasSelection(_field);
    }

private:
    void cut() { _field.cut(); }
    void copy() { _field.copy(); }
    void paste() { _field.paste(); }
    void clear() { removeSelection(_field); }
    void selectAll() { _field.selectAll(); }
    void undo() { _field.undo(); }
    void redo() { _field.redo(); }

    Field &_field;
};

QWidget *fieldInside(QWidget *widget) {
    if (auto *list = qobject_cast<QComboBox *>(widget))
        return list->lineEdit();
    if (auto *number = qobject_cast<QAbstractSpinBox *>(widget))
        return number->findChild<QLineEdit *>(QString(), Qt::FindDirectChildrenOnly);
    return widget;
}

TextFieldTarget *make(QWidget *widget) {
    QWidget *field = fieldInside(widget);
    if (auto *line = qobject_cast<QLineEdit *>(field))
        return new Target<QLineEdit>(widget, *line);
    if (auto *text = qobject_cast<QPlainTextEdit *>(field))
        return new Target<QPlainTextEdit>(widget, *text);
    if (auto *text = qobject_cast<QTextEdit *>(field))
        return new Target<QTextEdit>(widget, *text);
    return nullptr;
}

} // namespace

/// Returns whether an event pastes an empty clipboard, which makes fields with several lines crash (Qt 6.4).
static bool pastesNothing(const QEvent &event) {
    std::optional<QClipboard::Mode> mode;
    if (event.type() == QEvent::KeyPress) {
        const auto &key = static_cast<const QKeyEvent &>(event);
        const bool isSelection = key.keyCombination() == (Qt::CTRL | Qt::SHIFT | Qt::Key_Insert);
        if (key.matches(QKeySequence::Paste) || isSelection)
            mode = isSelection ? QClipboard::Selection : QClipboard::Clipboard;
    } else if (event.type() == QEvent::MouseButtonRelease &&
               static_cast<const QMouseEvent &>(event).button() == Qt::MiddleButton) {
        mode = QClipboard::Selection;
    }
    if (!mode)
        return false;
    const QMimeData *data = QGuiApplication::clipboard()->mimeData(*mode);
    return !data || data->formats().isEmpty();
}

TextFieldTarget::TextFieldTarget(QWidget *widget) : QObject(widget) {
    widget->installEventFilter(this);
    // The viewport gets the events of the mouse.
    if (auto *area = qobject_cast<QAbstractScrollArea *>(widget))
        area->viewport()->installEventFilter(this);
}

TextFieldTarget *TextFieldTarget::of(QWidget *widget) {
    if (!widget)
        return nullptr;
    for (QObject *child : widget->children())
        if (auto *target = dynamic_cast<TextFieldTarget *>(child))
            return target;
    return make(widget);
}

bool TextFieldTarget::eventFilter(QObject *widget, QEvent *event) {
    if (pastesNothing(*event))
        return true;
    if (event->type() != QEvent::FocusOut ||
        static_cast<QFocusEvent *>(event)->reason() != Qt::MenuBarFocusReason)
        return false;
    QFocusEvent aside(QEvent::FocusOut, Qt::PopupFocusReason);
    widget->event(&aside);
    return true;
}

} // namespace platform
