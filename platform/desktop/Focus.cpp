#include "platform/desktop/Focus.h"

#include "platform/desktop/TextFieldTarget.h"

#include <QApplication>
#include <QMenu>
#include <QMenuBar>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <chrono>

namespace platform {

static constexpr std::chrono::milliseconds UntilClicked(50);

namespace {

/// The window that a dialog belongs to; null for what only floats above the user's work.
QWidget *workWindow(QWidget *window) {
    while (window && window->windowType() != Qt::Window)
        window = window->windowType() != Qt::Tool && window->parentWidget() ? window->parentWidget()->window()
                                                                            : nullptr;
    return window;
}

/// Menus have the focus while they are open, but mean what had it before.
bool isMenu(const QWidget *widget) {
    return qobject_cast<const QMenuBar *>(widget) || qobject_cast<const QMenu *>(widget);
}

/// The dialog that the user has to answer before a window can be used again, or the window itself.
QWindow *usableWindow(QWindow *window) {
    const QWidget *newest = QApplication::activeModalWidget();
    if (newest && newest->windowModality() == Qt::ApplicationModal)
        return newest->windowHandle()->isAncestorOf(window) ? window : newest->windowHandle();
    const QWindowList windows = QGuiApplication::topLevelWindows();
    const auto dialog = std::ranges::find_if(windows, [window](const QWindow *other) {
        return other->isVisible() && other->modality() != Qt::NonModal && window->isAncestorOf(other);
    });
    return dialog == windows.end() ? window : usableWindow(*dialog);
}

/// Many window managers give the focus to a window that is clicked, also where a dialog blocks it. All keys
/// would be lost until the user clicks on the dialog.
void keepFocusInDialogs() {
    QWindow *window = QGuiApplication::focusWindow();
    QWindow *usable = window ? usableWindow(window) : nullptr;
    if (usable != window)
        usable->requestActivate();
}

/// From the start, since windows open before anybody asks.
void follow() {
    if (qobject_cast<QApplication *>(QCoreApplication::instance()))
        Focus::shared();
}
Q_COREAPP_STARTUP_FUNCTION(follow)

} // namespace

Focus &Focus::shared() {
    static QPointer<Focus> focus;
    if (!focus)
        focus = new Focus(qApp);
    return *focus;
}

Focus::Focus(QObject *parent) : QObject(parent) {
    followFocus(QApplication::focusWidget());
    followWindow();
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) { followFocus(now); });
    connect(qApp, &QApplication::focusWindowChanged, this, &Focus::followWindow);
    // Window managers refuse to move it on before the click has arrived here.
    connect(qApp, &QApplication::focusWindowChanged, this,
            [this] { QTimer::singleShot(UntilClicked, this, keepFocusInDialogs); });
}

void Focus::followFocus(QWidget *now) {
    if (isMenu(now))
        return;
    _widget = now;
    TextFieldTarget::of(now); // which takes care of the selection
}

void Focus::followWindow() {
    if (QWidget *window = workWindow(QApplication::activeWindow()))
        _frontWindow = window;
}

QWidget *Focus::currentWindow() const {
    if (QWidget *widget = QApplication::focusWidget(); widget && !qobject_cast<QMenu *>(widget))
        return widget->window();
    QWidget *active = QApplication::activeWindow();
    return active ? active : frontWindow();
}

QWidget *Focus::widget(QWidget *window) const {
    if (!window)
        window = currentWindow();
    QWidget *widget = window ? window->focusWidget() : nullptr;
    if (isMenu(widget))
        widget = _widget && _widget->window() == window ? _widget : nullptr;
    return widget ? widget : window;
}

QWidget *Focus::frontWindow() const {
    return _frontWindow && _frontWindow->isVisible() ? _frontWindow : nullptr;
}

} // namespace platform
