#include "app/shell/QMPaletteDelegate.h"

#include "app/shell/Document.h"
#include "app/shell/Documents.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/base/FourChars.h"
#include "platform/desktop/Focus.h"
#include "platform/desktop/TabKey.h"
#include "platform/desktop/WindowFrames.h"
#include "platform/system/UserDefaults.h"

#include <QAbstractButton>
#include <QAbstractSlider>
#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QShortcut>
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
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::NonClientAreaMouseButtonPress)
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

static bool isControl(const QWidget &widget) {
    return qobject_cast<const QAbstractButton *>(&widget) || qobject_cast<const QAbstractSlider *>(&widget) ||
           qobject_cast<const QComboBox *>(&widget) || widget.testAttribute(Qt::WA_InputMethodEnabled);
}

/// What palettes should leave in sight, with its worth: other palettes, and the document, above all its
/// buttons and fields, and then what doesn't scroll.
QMPaletteDelegate::Worths QMPaletteDelegate::worthSeeing(const QWidget &document) const {
    constexpr int Fixed = 4, Control = 50;
    Worths worths = {{document.frameGeometry(), Fixed}};
    if (const auto *scrolled = document.findChild<QScrollArea *>())
        worths.emplace_back(QRect(scrolled->mapToGlobal(QPoint()), scrolled->size()), 1 - Fixed);
    for (const QWidget *part : document.findChildren<QWidget *>())
        if (isControl(*part) && !qobject_cast<const QScrollBar *>(part))
            worths.emplace_back(part->visibleRegion().boundingRect().translated(part->mapToGlobal(QPoint())),
                                Control);
    for (const QWidget *other : QApplication::topLevelWidgets())
        if (other != this && other->isVisible() && dynamic_cast<const QMPaletteDelegate *>(other))
            worths.emplace_back(other->frameGeometry(), Fixed);
    return worths;
}

void QMPaletteDelegate::awake() {
    if (!focusWidget())
        setFocus(); // or the first control would have it
    platform::rememberFrame(this, _className);
    setVisible(UserDefaults::standard().boolean(_className + "Visible"));
}

void QMPaletteDelegate::addToMenu() {
    QMVelmoraController::sharedInstance().createMenuItem(platform::fourChars("tool"), windowTitle(),
                                                         "togglePalette:", this);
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

/// Where it hides least, rather to the right, and rather at the lower edge of the document.
void QMPaletteDelegate::placeBeside(QWidget &document) {
    const QRect room = document.screen()->availableGeometry();
    QRect wish = rect().marginsAdded(platform::windowBorder());
    wish.moveBottomRight({room.right(), document.frameGeometry().bottom()});
    const Worths worths = worthSeeing(document);
    const auto hidden = [&](const QRect &place) {
        qint64 sum = 0;
        for (const auto &[part, worth] : worths)
            sum += worth * platform::commonArea(place, part);
        return sum;
    };
    platform::moveFrame(*this, platform::bestPlace(wish, room, hidden));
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

/// As if the window had the focus, except that no button or field of it gets the key: the user looks
/// elsewhere.
static void pressIn(QWidget &window, QKeyEvent *event) {
    for (QShortcut *shortcut : window.findChildren<QShortcut *>(Qt::FindDirectChildrenOnly)) {
        if (!shortcut->isEnabled() || shortcut->key() != QKeySequence(event->keyCombination()))
            continue;
        if (!event->isAutoRepeat() || shortcut->autoRepeat())
            Q_EMIT shortcut->activated();
        return;
    }
    QWidget *view = platform::Focus::shared().widget(&window);
    QCoreApplication::sendEvent(isControl(*view) ? &window : view, event);
}

bool QMPaletteDelegate::focusNextPrevChild(bool next) { return platform::moveFocusAsRead(*this, next); }

void QMPaletteDelegate::keyPressEvent(QKeyEvent *event) {
    auto *button = qobject_cast<QAbstractButton *>(focusWidget());
    if (button && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        return button->click();
    QWidget *front = platform::frontWindow();
    if (front && event->keyCombination() == QKeyCombination(Qt::Key_Escape))
        return front->activateWindow();
    const auto *menus = front ? front->findChild<QMenuBar *>() : nullptr;
    const auto document = Documents::shared().current();
    if (QAction *entry = menus ? entryFor(event->keyCombination(), menus->actions()) : nullptr)
        entry->trigger();
    else if (document && document->player()) // a recorder would record
        pressIn(*front, event);
    else
        event->ignore();
}
