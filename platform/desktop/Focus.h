#pragma once

#include <QObject>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <QWindow>

namespace platform {

/// Remembers what the user works in while a menu bar, a palette or a dialog has the focus for a moment. A
/// dialog that closes gives the focus back to the window that it belongs to, and no window gets it that lies
/// below others. A window that is opened by a key shows at once what has the focus there.
class Focus : public QObject {
public:
    static Focus &shared();

    /// The widget with the focus, in the active window or in the one named; the window itself where none has
    /// it. A menu bar doesn't count: while it is used from the keyboard, what had the focus before still has
    /// it.
    QWidget *widget(QWidget *window = nullptr) const;

    QWidget *frontWindow() const;

    bool eventFilter(QObject *object, QEvent *event) override;

private:
    explicit Focus(QObject *parent);
    void followFocus(QWidget *now);
    void followWindow();
    void awaitEnd(const QWidget &dialog);
    void returnFrom(const QWidget &dialog);
    void activateHeir();
    void noteClosed(const QWidget &window);
    bool passOn(QWidget &chosen);
    QWidget *currentWindow() const;

    bool _usesKeys = false; ///< the user did the last thing with a key, not with the mouse
    QPointer<QWidget> _widget;
    QList<QPointer<QWidget>> _used; ///< windows that the user has worked in, the one in front as the last
    QTimer _choosing;               ///< runs while the window manager looks for the next one after a close
    QPointer<QWindow> _next;        ///< is about to have the focus
    QPointer<QWindow> _heir;        ///< gets the focus of the dialog that closes now
};

} // namespace platform
