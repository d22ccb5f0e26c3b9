#pragma once

#include "platform/desktop/Commands.h"

#include <QObject>

namespace platform {

/// The editing commands of a text field. Belongs to the widget that takes the focus for it: a number field or
/// an editable list holds the text field inside.
class TextFieldTarget : public QObject, public CommandTarget {
public:
    /// Null when the widget is no text field.
    static TextFieldTarget *of(QWidget *widget);

    CommandTarget *nextTarget() const override;

    /// A menu bar that is used from the keyboard takes the focus. The field keeps its selection nevertheless:
    /// it is what the menu's commands are for.
    bool eventFilter(QObject *widget, QEvent *event) override;

protected:
    explicit TextFieldTarget(QWidget *widget);
};

} // namespace platform
