#include "app/shell/QMPaletteDelegate.h"

#include "app/shell/Document.h"
#include "app/shell/Documents.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/base/FourChars.h"
#include "platform/desktop/Focus.h"
#include "platform/desktop/ForeignWindows.h"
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
#include <QShortcut>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <functional>
#include <utility>

using platform::CommandTable;
using platform::UserDefaults;

QMPaletteDelegate::QMPaletteDelegate(const QString &className) :
    QWidget(nullptr, Qt::Tool), _className(className) {
    setAttribute(Qt::WA_ShowWithoutActivating);
    // Qt still uses the window that had the focus, which may be this one, until its handlers have returned.
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &QMPaletteDelegate::stayAboveFront,
            Qt::QueuedConnection);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &QMPaletteDelegate::rememberPlace,
            Qt::QueuedConnection);
}

/// Makes the palette belong to the window in front, since desktops keep it above that one, and hide it with
/// that one.
void QMPaletteDelegate::stayAboveFront() {
    QWidget *front = platform::frontWindow();
    if (front && std::exchange(_returns, false))
        show();
    if (!isVisible() || !front || front == _owner)
        return;
    if (front->windowFlags().testFlag(Qt::WindowStaysOnTopHint)) // such a window also covers palettes
        return;
    _owner = front;
    windowHandle()->setTransientParent(front->windowHandle());
    platform::keepAbove(winId(), front->winId());
    setWindowState(windowState() & ~Qt::WindowMinimized);
}

static bool isControl(const QWidget &widget) {
    return qobject_cast<const QAbstractButton *>(&widget) || qobject_cast<const QAbstractSlider *>(&widget) ||
           qobject_cast<const QComboBox *>(&widget) || widget.testAttribute(Qt::WA_InputMethodEnabled);
}

void QMPaletteDelegate::awake() {
    if (!focusWidget())
        setFocus(); // otherwise the first control would get the focus
    platform::rememberFrame(this, _className);
    _returns = UserDefaults::standard().boolean(_className + "Visible");
    stayAboveFront();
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

/// Returns the open palettes in the order of their titles.
static QList<QMPaletteDelegate *> openPalettes() {
    QList<QMPaletteDelegate *> palettes;
    for (QWidget *window : QApplication::topLevelWidgets())
        if (auto *palette = dynamic_cast<QMPaletteDelegate *>(window); palette && palette->isVisible())
            palettes += palette;
    std::ranges::sort(palettes, {}, &QWidget::windowTitle);
    return palettes;
}

/// Moves a new palette into the lower right corner, which is free most often, or to the left of the palettes
/// that stand there already, as long as there is room. Above them lie the document's buttons. Below them, a
/// maximized document has its sliders for speed and volume.
void QMPaletteDelegate::placeInCorner(const QRect &room) {
    const int lowerRow = 3 * fontMetrics().height();
    QRect place = rect().marginsAdded(platform::windowBorder());
    place.moveBottomRight(room.bottomRight() - QPoint(0, lowerRow));
    const QPoint corner = place.topLeft();
    QList<QMPaletteDelegate *> others = openPalettes();
    others.removeOne(this);
    std::ranges::sort(others, std::greater(), [](const QWidget *other) { return other->geometry().right(); });
    for (const QWidget *other : others)
        if (other->frameGeometry().intersects(place))
            place.moveRight(other->frameGeometry().left() - 1);
    platform::moveFrame(*this, place.left() < room.left() ? corner : place.topLeft());
}

void QMPaletteDelegate::showEvent(QShowEvent *) {
    _owner = platform::frontWindow();
    if (_owner && !UserDefaults::standard().value(_className).isValid())
        placeInCorner(_owner->screen()->availableGeometry());
    if (_owner)
        windowHandle()->setTransientParent(_owner->windowHandle());
    platform::leaveOutOfTaskbar(winId());
    rememberVisible(true);
}

/// Called when the focus moves, as after the user has moved the palette, because some desktops end the editor
/// without closing its windows.
void QMPaletteDelegate::rememberPlace() {
    if (isVisible())
        platform::saveFrame(*this, _className);
}

/// Remembers that the user closed the palette. Quitting closes all windows as well, but then the event loop
/// ends before the timer fires.
void QMPaletteDelegate::closeEvent(QCloseEvent *) {
    QTimer::singleShot(0, this, [this] { rememberVisible(isVisible()); });
}

bool QMPaletteDelegate::enterFirst(bool forwards) {
    const QList<QMPaletteDelegate *> palettes = openPalettes();
    if (palettes.isEmpty())
        return false;
    (forwards ? palettes.first() : palettes.last())->enter();
    return true;
}

/// Gives the keyboard to the palette, and shows where in it the focus is.
void QMPaletteDelegate::enter() {
    setAttribute(Qt::WA_KeyboardFocusChange);
    if (focusWidget() == this)
        focusNextPrevChild(true);
    activateWindow();
}

/// Opens the menu with a letter. Returns false if there is none.
static bool openMenu(QMenuBar &menus, const QKeySequence &keys) {
    for (QAction *menu : menus.actions())
        if (QKeySequence::mnemonic(menu->text()) == keys) {
            menus.setActiveAction(menu);
            return true;
        }
    return false;
}

/// Handles a key as if the window had the focus. Its buttons and fields don't get the key, because the user
/// isn't looking at them.
static void pressIn(QWidget &window, QKeyEvent *event) {
    for (QShortcut *shortcut : window.findChildren<QShortcut *>(Qt::FindDirectChildrenOnly)) {
        if (!shortcut->isEnabled() || shortcut->key() != QKeySequence(event->keyCombination()))
            continue;
        if (!event->isAutoRepeat() || shortcut->autoRepeat())
            Q_EMIT shortcut->activated();
        return;
    }
    QWidget *view = platform::Focus::shared().widget(&window);
    QCoreApplication::sendEvent(isControl(*view) ? view->parentWidget() : view, event);
}

/// Goes on to the palette beside this one. From the outermost one, goes on in the document, which handles the
/// key.
void QMPaletteDelegate::leaveFor(bool next, QKeyEvent *event) {
    const QList<QMPaletteDelegate *> palettes = openPalettes();
    const qsizetype place = palettes.indexOf(this) + (next ? 1 : -1);
    if (place >= 0 && place < palettes.size())
        return palettes[place]->enter();
    if (QWidget *front = platform::frontWindow()) {
        pressIn(*front, event);
        front->activateWindow();
    }
}

bool QMPaletteDelegate::focusNextPrevChild(bool next) { return platform::moveFocusAsRead(*this, next); }

void QMPaletteDelegate::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_F6)
        return leaveFor(!(event->modifiers() & Qt::ShiftModifier), event);
    QWidget *front = platform::frontWindow();
    if (front && event->keyCombination() == QKeyCombination(Qt::Key_Escape))
        return front->activateWindow();
    auto *menus = front ? front->findChild<QMenuBar *>() : nullptr;
    if (menus && openMenu(*menus, event->keyCombination()))
        return;
    const auto document = Documents::shared().current();
    if (document && document->player()) // with a recorder in front, the key would start a recording
        pressIn(*front, event);
    else
        event->ignore();
}
