#pragma once

#include <QString>
#include <QWidget>
#include <functional>

/// Forms are drawn in Qt Designer and lie in resources/forms. They are read when they are needed, so that a
/// dialog is a form and the code that is its own.
///
/// A button names its icon in the dynamic property "iconName": "pause" is resources/icons/pause.svg.
namespace platform {

/// Puts the form of that name into an empty widget, which takes over its title and size, too.
void loadForm(const QString &name, QWidget *widget);

/// Lets forms hold widgets of a class of our own: in Designer they are promoted to it.
void addFormClass(const QString &name, const std::function<QWidget *()> &make);
template <class Widget> void addFormClass(const QString &name) {
    addFormClass(name, [] { return new Widget; });
}

} // namespace platform
