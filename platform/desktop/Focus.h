#pragma once

#include <QObject>
#include <QPointer>
#include <QWidget>

namespace platform {

/// Remembers what the user works in while a menu bar, a palette or a dialog has the focus for a moment.
class Focus : public QObject {
public:
    static Focus &shared();

    /// The widget with the focus, in the active window or in the one named; the window itself where none has
    /// it. A menu bar doesn't count: while it is used from the keyboard, what had the focus before still has
    /// it.
    QWidget *widget(QWidget *window = nullptr) const;

    QWidget *frontWindow() const;

private:
    explicit Focus(QObject *parent);
    void followFocus(QWidget *now);
    void followWindow();
    QWidget *currentWindow() const;

    QPointer<QWidget> _widget;
    QPointer<QWidget> _frontWindow;
};

} // namespace platform
