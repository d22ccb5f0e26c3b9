#pragma once

#include <QObject>
#include <QPointer>
#include <QWidget>
#include <QWindow>

class QKeyEvent;

namespace platform {

/// Remembers which widget the user works in while a menu bar, a palette or a dialog has the focus for a
/// moment. When a dialog closes, the focus returns to the window that it belongs to, and never to a window
/// that others cover. A window that is opened by a key shows the focus frame at once.
///
/// Return presses the button with the focus in all windows, except in dialogs that have a default button.
class Focus : public QObject {
public:
    static Focus &shared();

    /// Returns the widget with the focus in the given window, or else in the active one, or the window itself
    /// if no widget has it. A menu bar is ignored: while the user operates it by keys, the widget that had
    /// the focus before is returned.
    QWidget *widget(QWidget *window = nullptr) const;

    QWidget *frontWindow() const;

    bool eventFilter(QObject *object, QEvent *event) override;

private:
    explicit Focus(QObject *parent);
    bool handleKey(QObject &receiver, QKeyEvent &event);
    void followFocus(QWidget *now);
    void followWindow();
    void awaitEnd(const QWidget &widget);
    QWidget *lastSeen(const QWidget &closing) const;
    QWidget *heirOf(const QWidget &closing, QWidget *palette) const;
    void passOnFrom(const QWidget &closing, QWidget *palette);
    QWidget *currentWindow() const;

    bool _usesKeys = false;   ///< the user's last action was a key, not a click
    bool _isEscaping = false; ///< a menu is handling the Escape key
    QPointer<QWidget> _widget;
    QList<QPointer<QWidget>> _used; ///< windows that the user has worked in, the front one last
    /// The palette, or another window above the user's work, that has the focus or had it before a modal
    /// dialog.
    QPointer<QWidget> _palette;
    QPointer<QWindow> _next; ///< the window that is about to get the focus
    QPointer<QWindow> _heir; ///< the window that gets the focus of the one that is closing
};

} // namespace platform
