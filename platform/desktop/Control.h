#pragma once

#include <QObject>
#include <QVariant>
#include <functional>

class QWidget;

namespace platform {

/// A control of a form, seen as a single value. It reports the user's entries, but not changes by code. Its
/// widget is its parent.
class Control : public QObject {
public:
    /// Called with the user's entry. Returns false if the value is refused.
    using Enter = std::function<bool(const QVariant &)>;

    /// Returns null if the widget is of a kind that has no value.
    static Control *of(QWidget *widget, const Enter &enter);

    virtual void show(const QVariant &value) = 0;

    /// Accepts the text that is being typed. Returns false if it isn't valid.
    virtual bool commit() { return true; }

protected:
    Control(QWidget *widget, const Enter &enter);

    const Enter enter;
};

/// A widget of our own that forms treat as a single value.
class ValueWidget {
public:
    virtual ~ValueWidget() = default;
    virtual void showValue(const QVariant &value) = 0;

    Control::Enter enter; ///< called with the user's entries; empty outside of a form
};

} // namespace platform
