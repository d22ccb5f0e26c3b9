#pragma once

#include <QObject>
#include <QVariant>
#include <functional>

class QWidget;

namespace platform {

/// A control of a form, seen as one value. It tells what the user enters, and nothing that code does to it.
/// Belongs to its widget.
class Control : public QObject {
public:
    /// No: the value makes no sense.
    using Enter = std::function<bool(const QVariant &)>;

    /// Null for a kind of widget that shows no value.
    static Control *of(QWidget *widget, const Enter &enter);

    virtual void show(const QVariant &value) = 0;

    /// Takes over what is being typed. No: it is not valid.
    virtual bool commit() { return true; }

protected:
    Control(QWidget *widget, const Enter &enter);

    const Enter enter;
};

/// A widget of our own that is one value in forms.
class ValueWidget {
public:
    virtual ~ValueWidget() = default;
    virtual void showValue(const QVariant &value) = 0;

    Control::Enter enter; ///< called with what the user enters; none outside a form
};

} // namespace platform
