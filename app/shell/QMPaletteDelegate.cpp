#include "app/shell/QMPaletteDelegate.h"

#include "platform/desktop/Focus.h"
#include "platform/desktop/WindowFrames.h"
#include "platform/system/UserDefaults.h"

#include <QAction>
#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QTimer>
#include <QWindow>

using platform::CommandTable;
using platform::UserDefaults;

QMPaletteDelegate::QMPaletteDelegate(const QString &className) :
    QWidget(nullptr, Qt::Tool), _className(className) {
    setAttribute(Qt::WA_ShowWithoutActivating);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &QMPaletteDelegate::stayAboveFront);
}

/// On Wayland, and without a screen, each window that appears has the focus.
static bool canAppearQuietly() { return QGuiApplication::platformName() == "xcb"; }

/// Desktops keep a window above the one that it belongs to, and look at that when it appears. Nothing here
/// may ask for the focus: while two documents open, each would take it from the other again and again.
void QMPaletteDelegate::stayAboveFront() {
    QWidget *front = platform::frontWindow();
    if (!isVisible() || isActiveWindow() || !front || front == _owner)
        return;
    // There a window that appears comes to the middle and has the keyboard, so it does that as rarely as it
    // can.
    if (!canAppearQuietly() && _owner && _owner->isVisible())
        return;
    const QRect place = geometry();
    hide();
    destroy(); // some put a window that comes back a title bar higher each time, but not a new one
    setGeometry(place);
    show();
}

void QMPaletteDelegate::awake() {
    platform::rememberFrame(this, _className);
    setVisible(UserDefaults::standard().boolean(_className + "Visible"));
}

const CommandTable &QMPaletteDelegate::commands() const {
    static const CommandTable table = CommandTable().add("togglePalette:", &QMPaletteDelegate::togglePalette);
    return table;
}

bool QMPaletteDelegate::validate(platform::CommandItem &item) {
    item.checked = isVisible();
    return true;
}

void QMPaletteDelegate::togglePalette() {
    if (isVisible()) {
        close();
        return;
    }
    show();
    raise();
}

void QMPaletteDelegate::rememberVisible(bool visible) {
    UserDefaults::standard().setValue(_className + "Visible", visible);
}

void QMPaletteDelegate::showEvent(QShowEvent *) {
    _owner = platform::frontWindow();
    if (_owner)
        windowHandle()->setTransientParent(_owner->windowHandle());
    // On Wayland, Qt closes a window with its owner. The desktop has been told by then, and won't forget.
    if (!canAppearQuietly())
        QTimer::singleShot(0, this, [this] { windowHandle()->setTransientParent(nullptr); });
    rememberVisible(true);
}

/// Quitting closes all windows too, but then the event loop ends before the timer comes.
void QMPaletteDelegate::closeEvent(QCloseEvent *) {
    QTimer::singleShot(0, this, [this] { rememberVisible(isVisible()); });
}

/// A menu's entry with these keys. Qt looks for them in the active window alone.
static QAction *entryFor(const QKeySequence &keys, const QList<QAction *> &actions) {
    for (QAction *action : actions) {
        if (action->shortcuts().contains(keys))
            return action;
        if (QAction *inside = action->menu() ? entryFor(keys, action->menu()->actions()) : nullptr)
            return inside;
    }
    return nullptr;
}

void QMPaletteDelegate::keyPressEvent(QKeyEvent *event) {
    QWidget *front = platform::frontWindow();
    if (!front)
        return event->ignore();
    const auto *menus = front->findChild<QMenuBar *>();
    if (QAction *entry = menus ? entryFor(event->keyCombination(), menus->actions()) : nullptr)
        entry->trigger();
    else
        QCoreApplication::sendEvent(platform::Focus::shared().widget(front), event);
}
