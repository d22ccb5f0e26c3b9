#pragma once

#include <QString>
#include <QWidget>
#include <functional>

/// Forms are drawn in Qt Designer and stored in resources/forms. They are loaded when they are needed, so a
/// dialog consists of a form and only the code that is specific to it.
///
/// A button names its icon in the dynamic property "iconName": "pause" is resources/icons/pause.svg.
namespace platform {

/// Loads a form into an empty widget, which also gets the form's title and size.
void loadForm(const QString &name, QWidget *widget);

/// Registers a widget class of our own, to which forms promote widgets in Designer.
void addFormClass(const QString &name, const std::function<QWidget *()> &make);
template <class Widget> void addFormClass(const QString &name) {
    addFormClass(name, [] { return new Widget; });
}

} // namespace platform
