#pragma once

#include <QObject>

class QAbstractButton;
class QKeyEvent;
class QWidget;

/// Stops buttons of a recording window from taking the focus when they are clicked, so that the space bar
/// keeps its meaning.
void keepFocusFromMouse(QWidget &window);

/// Gives the buttons of a recording window their keys before shortcuts, the menu bar and the focused field
/// get them: their letters, and the space bar for a focused button. The record button is the exception, since
/// its own shortcut for the space bar acts as soon as the key is pressed.
class ButtonKeys : public QObject {
public:
    ButtonKeys(QWidget *window, const QAbstractButton *record);
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QAbstractButton *buttonWithLetter(const QKeyEvent &event) const;
    bool isPressed(const QObject *button, const QKeyEvent &event) const;

    QWidget *const _window;
    const QAbstractButton *const _record;
};
