#pragma once

#include "platform/desktop/Commands.h"

#include <QObject>

namespace platform {

/// The editing commands of a text field. Its parent is the widget that takes the focus for the field: number
/// fields and editable lists contain a text field.
class TextFieldTarget : public QObject, public CommandTarget {
public:
    /// Returns null if the widget is no text field.
    static TextFieldTarget *of(QWidget *widget);

    CommandTarget *nextTarget() const override;

    /// Keeps the selection of the field when a menu bar that is used by keys takes the focus, because the
    /// menu's commands are for that selection.
    bool eventFilter(QObject *widget, QEvent *event) override;

protected:
    explicit TextFieldTarget(QWidget *widget);
};

} // namespace platform
