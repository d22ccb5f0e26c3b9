#include "app/shell/QMPaletteDelegate.h"

#include "platform/desktop/Focus.h"
#include "platform/desktop/WindowFrames.h"
#include "platform/system/UserDefaults.h"

#include <QAction>
#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QScreen>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <chrono>

using platform::CommandTable;
using platform::UserDefaults;

QMPaletteDelegate::QMPaletteDelegate(const QString &className) :
    QWidget(nullptr, Qt::Tool), _className(className) {
    setAttribute(Qt::WA_ShowWithoutActivating);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &QMPaletteDelegate::stayAboveFront);
}

/// On Wayland, and without a screen, each window that appears has the focus.
static bool canAppearQuietly() { return QGuiApplication::platformName() == "xcb"; }

/// Some desktops on Wayland take a window that belongs to another for its dialog: who clicks on the document
/// gets the palette, and the document stays behind others. There palettes are windows by themselves.
static bool standsAlone = false;
static constexpr std::chrono::milliseconds UntilFocused(100);

bool QMPaletteDelegate::eventFilter(QObject *, QEvent *event) {
    if (event->type() == QEvent::MouseButtonPress)
        QTimer::singleShot(UntilFocused, this, &QMPaletteDelegate::leaveOwner);
    return false;
}

void QMPaletteDelegate::leaveOwner() {
    if (standsAlone || !isActiveWindow())
        return;
    standsAlone = true;
    hide();
    show();
}

/// Desktops keep a window above the one that it belongs to, and look at that when it appears. Nothing here
/// may ask for the focus: while two documents open, each would take it from the other again and again.
void QMPaletteDelegate::stayAboveFront() {
    QWidget *front = platform::frontWindow();
    if (!isVisible() || isActiveWindow() || !front || front == _owner || standsAlone)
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

/// Below the palettes that are open, or above them, or else to their left.
QRect QMPaletteDelegate::besideOthers(QRect place, const QRect &screen) const {
    for (const QWidget *other : QApplication::topLevelWidgets()) {
        const QRect taken = other->frameGeometry();
        if (other == this || !other->isVisible() || !dynamic_cast<const QMPaletteDelegate *>(other) ||
            !taken.intersects(place))
            continue;
        if (taken.bottom() + place.height() <= screen.bottom())
            place.moveTop(taken.bottom() + 1);
        else if (taken.top() - place.height() >= screen.top())
            place.moveBottom(taken.top() - 1);
        else
            place.moveRight(std::max(taken.left() - 1, screen.left() + place.width() - 1));
    }
    return place;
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

QSize QMPaletteDelegate::frameSize(const QWidget &document) const {
    return size() + document.frameGeometry().size() - document.size();
}

/// Where the screen has no room beside the document or below it, it lies in the lower right corner.
void QMPaletteDelegate::placeBeside(QWidget &document) {
    const QRect screen = document.screen()->availableGeometry(), taken = document.frameGeometry();
    QRect place({}, frameSize(document));
    place.moveBottomRight({screen.right(), std::min(taken.bottom(), screen.bottom())});
    if (taken.right() + place.width() <= screen.right())
        place.moveTopLeft({taken.right() + 1, taken.top()});
    else if (taken.left() - place.width() >= screen.left())
        place.moveTopRight({taken.left() - 1, taken.top()});
    else if (taken.bottom() + place.height() <= screen.bottom())
        place.moveTop(taken.bottom() + 1);
    move(besideOthers(place, screen).topLeft());
}

void QMPaletteDelegate::showEvent(QShowEvent *) {
    _owner = platform::frontWindow();
    const bool canPlace =
        !QGuiApplication::platformName().startsWith("wayland"); // which places windows itself
    if (_owner && canPlace && !UserDefaults::standard().value(_className).isValid())
        placeBeside(*_owner);
    if (_owner && !standsAlone)
        windowHandle()->setTransientParent(_owner->windowHandle());
    // On Wayland, Qt closes a window with its owner. The desktop has been told by then, and won't forget.
    if (!canAppearQuietly())
        QTimer::singleShot(0, this, [this] { windowHandle()->setTransientParent(nullptr); });
    if (_owner && !canPlace)
        _owner->windowHandle()->installEventFilter(this);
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
