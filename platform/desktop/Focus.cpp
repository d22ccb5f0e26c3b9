#include "platform/desktop/Focus.h"

#include "platform/desktop/ForeignWindows.h"
#include "platform/desktop/TextFieldTarget.h"

#include <QAbstractButton>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QGroupBox>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QPushButton>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWindow>
#include <chrono>
#include <ranges>
#include <utility>

namespace platform {

static constexpr std::chrono::milliseconds UntilClicked(50);

namespace {

/// Returns the document or main window to which a window belongs, or null for windows that only float above
/// the user's work.
QWidget *workWindow(QWidget *window) {
    while (window && window->windowType() != Qt::Window)
        window = window->windowType() != Qt::Tool && window->parentWidget() ? window->parentWidget()->window()
                                                                            : nullptr;
    return window;
}

/// Qt treats an alert of one window as a sheet.
bool isDialog(const QWidget &window) {
    return window.windowType() == Qt::Dialog || window.windowType() == Qt::Sheet;
}

/// Menus have the focus while they are open, but their commands are for the widget that had it before.
bool isMenu(const QWidget *widget) {
    return qobject_cast<const QMenuBar *>(widget) || qobject_cast<const QMenu *>(widget);
}

/// Returns the outermost window to which a window belongs.
const QWindow *rootOf(const QWindow *window) {
    while (const QWindow *parent = window->parent(QWindow::IncludeTransients))
        window = parent;
    return window;
}

/// Returns the dialog that blocks a window, or the window itself if it can be used. As in Qt, the newest
/// dialog blocks older ones, and a sheet blocks all windows that belong to the same one.
QWindow *usableWindow(QWindow *window) {
    const QWindowList windows = QGuiApplication::topLevelWindows(); // the newest one is the last
    for (QWindow *dialog : windows | std::views::reverse) {
        if (!dialog->isVisible() || dialog->modality() == Qt::NonModal)
            continue;
        if (dialog == window || dialog->isAncestorOf(window))
            break;
        if (dialog->modality() == Qt::ApplicationModal || rootOf(dialog) == rootOf(window))
            return usableWindow(dialog);
    }
    return window;
}

/// Many window managers give the focus to a window that is clicked, even if a dialog blocks it. All keys
/// would then be lost until the user clicks the dialog.
void keepFocusInDialogs() {
    QWindow *window = QGuiApplication::focusWindow();
    if (!window || window->type() == Qt::Popup) // a popup would close
        return;
    if (QWindow *usable = usableWindow(window); usable != window)
        usable->requestActivate();
}

/// Returns whether a dialog has a button that Return presses wherever the focus is.
bool hasDefaultButton(const QWidget &window) {
    const QList<QPushButton *> buttons = qobject_cast<const QDialog *>(&window)
                                             ? window.findChildren<QPushButton *>()
                                             : QList<QPushButton *>();
    return std::ranges::any_of(buttons,
                               [](const auto *button) { return button->isDefault() && button->isVisible(); });
}

/// Returns whether a widget is a choice, where Return presses the dialog's default button.
bool isChoice(const QObject &widget) {
    const auto *list = qobject_cast<const QComboBox *>(&widget);
    const auto *button = qobject_cast<const QPushButton *>(&widget);
    return (list && !list->isEditable()) || (button && button->menu()) ||
           qobject_cast<const QCheckBox *>(&widget) || qobject_cast<const QRadioButton *>(&widget) ||
           qobject_cast<const QGroupBox *>(&widget);
}

/// Presses a button for the Return key. Qt does so on some desktops only, and there for choices, too. Returns
/// false if the key means something else.
bool pressByReturn(QObject &object, QKeyEvent &event) {
    const auto *widget = qobject_cast<QWidget *>(&object);
    const bool isReturn = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
    if (!widget || !isReturn || event.modifiers() & ~Qt::KeypadModifier)
        return false;
    if (isChoice(object) && hasDefaultButton(*widget->window())) {
        event.ignore(); // so it goes on to the dialog
        return true;
    }
    auto *button = qobject_cast<QAbstractButton *>(&object);
    if (button && !event.isAutoRepeat())
        button->click();
    return button != nullptr;
}

/// Closes a menu with Escape. Qt would leave the focus in the menu bar after the outermost one, where keys
/// open menus and nothing shows it.
void escapeFrom(QMenu &menu, QKeyEvent &event) {
    QCoreApplication::sendEvent(&menu, &event);
    if (auto *bar = qobject_cast<QMenuBar *>(QApplication::focusWidget());
        bar && !QApplication::activePopupWidget())
        QCoreApplication::sendEvent(bar, &event);
}

/// Qt doesn't notice which window gets the focus while a menu is open, as happens inside Wayland by a click
/// on another window. Keys and commands would still go to the old one.
void activateBelowMenu(QWindow *window) {
    if (window && window->type() != Qt::Popup && QApplication::activePopupWidget())
        QApplication::setActiveWindow(QWidget::find(window->winId()));
}

/// Inside Wayland, a click may come before its window has the focus, and a menu would ask the old one.
void activateClicked(QWidget &window) {
    if (window.windowType() != Qt::Popup && window.windowType() != Qt::ToolTip) // these never have it
        QApplication::setActiveWindow(&window);
}

/// Creates the object at the start, because windows open before anything else needs it.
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
    connect(qApp, &QApplication::focusWindowChanged, this, activateBelowMenu);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) { followFocus(now); });
    connect(qApp, &QApplication::focusWindowChanged, this, &Focus::followWindow);
    connect(qApp, &QApplication::focusWindowChanged, this, [this](const QWindow *now) {
        if (now)
            _next = nullptr;
    });
    // Window managers refuse to move the focus on before the click has arrived here.
    connect(qApp, &QApplication::focusWindowChanged, this,
            [this] { QTimer::singleShot(UntilClicked, this, keepFocusInDialogs); });
    qApp->installEventFilter(this);
}

/// Returns the window in which the user worked last, apart from one that closes, or else any other.
QWidget *Focus::lastSeen(const QWidget &closing) const {
    QWidget *seen = nullptr;
    for (QWidget *window : QApplication::topLevelWidgets() + QWidgetList(_used.begin(), _used.end()))
        if (window && window != &closing && window->isVisible() && !window->isMinimized() &&
            window->windowType() == Qt::Window)
            seen = window;
    return seen;
}

/// Returns the window that gets the focus when another one closes. If the user was in a palette, it gets the
/// focus back from a modal dialog.
QWidget *Focus::heirOf(const QWidget &closing, QWidget *palette) const {
    if (!isDialog(closing))
        return lastSeen(closing);
    if (closing.isModal() && palette && palette->isVisible())
        return palette;
    if (closing.parentWidget())
        return closing.parentWidget()->window();
    return closing.isModal() ? frontWindow() : nullptr;
}

/// Called just before a window disappears. A window manager that finds the focus in a window that has gone
/// gives it to one of its own choice, such as a palette or a document that others cover, and keys that are
/// typed in that moment go there. So the heir has the focus before the window manager hears that the window
/// has gone.
void Focus::passOnFrom(const QWidget &closing, QWidget *palette) {
    const QWindow *window = closing.windowHandle();
    const QWidget *heir = heirOf(closing, palette);
    if (!window || window != (_next ? _next.data() : QGuiApplication::focusWindow()) || !heir ||
        !heir->isVisible())
        return;
    _next = _heir = usableWindow(heir->windowHandle());
    // GNOME would show the parent of a dialog as active from then on.
    if (_next != window->transientParent())
        giveFocus(_next->winId());
    // If the window manager disagrees, it is asked once the window has gone.
    QTimer::singleShot(0, this, [this] {
        if (const QPointer<QWindow> heir = std::exchange(_heir, nullptr); heir && heir->isVisible())
            usableWindow(heir)->requestActivate();
    });
}

bool Focus::eventFilter(QObject *object, QEvent *event) {
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
        _usesKeys = event->type() == QEvent::KeyPress;
    if (event->type() == QEvent::MouseButtonPress && object->isWidgetType())
        activateClicked(*static_cast<QWidget *>(object)->window());
    if (event->type() == QEvent::KeyPress && handleKey(*object, *static_cast<QKeyEvent *>(event)))
        return true;
    auto *widget = event->type() == QEvent::Show ? qobject_cast<QWidget *>(object) : nullptr;
    if (!widget || !widget->isWindow() || event->spontaneous())
        return false;
    if (_usesKeys)
        widget->setAttribute(Qt::WA_KeyboardFocusChange);
    const bool isMainWindow = widget->windowType() == Qt::Window;
    if (!isMainWindow && !isDialog(*widget))
        return false;
    awaitEnd(*widget);
    if (widget->testAttribute(Qt::WA_ShowWithoutActivating))
        return false;
    if (_heir)
        _heir = widget->windowHandle();
    if (isMainWindow)
        _next = widget->windowHandle(); // a dialog may have opened it before closing
    return false;
}

bool Focus::handleKey(QObject &receiver, QKeyEvent &event) {
    auto *menu = qobject_cast<QMenu *>(&receiver);
    if (!menu || event.key() != Qt::Key_Escape || _isEscaping)
        return pressByReturn(receiver, event);
    const QScopedValueRollback escaping(_isEscaping, true);
    escapeFrom(*menu, event);
    return true;
}

/// The widget hears that it is hidden only when its window has gone.
void Focus::awaitEnd(const QWidget &widget) {
    const QWindow *window = widget.windowHandle();
    disconnect(window, &QWindow::visibleChanged, this, nullptr);
    connect(window, &QWindow::visibleChanged, this, [this, &widget, palette = _palette](bool visible) {
        if (!visible)
            passOnFrom(widget, palette);
    });
}

void Focus::followFocus(QWidget *now) {
    if (isMenu(now))
        return;
    _widget = now;
    TextFieldTarget::of(now); // keeps the selection of the field
}

void Focus::followWindow() {
    QWidget *active = QApplication::activeWindow();
    if (active && !active->isModal() && active->windowType() != Qt::Popup)
        _palette = active->windowType() == Qt::Window ? nullptr : active;
    QWidget *window = workWindow(active);
    if (!window)
        return;
    window->setAttribute(Qt::WA_ShowWithoutActivating, false); // the window has come to the front
    _used.removeIf([window](const QWidget *used) { return !used || used == window; });
    _used.append(window);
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
    QWidget *window = _used.isEmpty() ? nullptr : _used.last().data();
    return window && window->isVisible() ? window : nullptr;
}

} // namespace platform
