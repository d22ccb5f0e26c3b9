/*
 * Lays a widget over a window that takes its mouse and key events, dims it and carries the panel.
 * One animated number, _shown, drives everything: place turns it into the position and opacity of
 * the panel, and paintEvent into the dimming. The constructor starts the slide from 0 to 1. Then
 * finish gives the window back at once and runs the slide in reverse, after which the object
 * deletes itself and, as its parent, the panel.
 */
#include "framework/dialogs/QMDocumentModalSession.h"

#include <QApplication>
#include <QGraphicsOpacityEffect>
#include <QMainWindow>
#include <QNativeGestureEvent>
#include <QPainter>
#include <QShortcut>
#include <QStyle>
#include <QWheelEvent>
#include <algorithm>

static constexpr int SlideHeight = 35, SlideMilliseconds = 350, Margin = 8;

QMDocumentModalSession::QMDocumentModalSession(QWidget &window, QWidget *panel, double dimming) :
    QWidget(&window),
    _panel(panel),
    _dimming(std::clamp(dimming, 0.0, 1.0)),
    _lastFocus(window.focusWidget()) {
    _panel->setParent(this);
    // The filter tells place when the window changes its size or layout.
    window.installEventFilter(this);
    turnOffShortcuts();
    connect(qApp, &QApplication::focusChanged, this,
            [this](const QWidget *, const QWidget *now) { keepFocus(now); });
    connect(&_sliding, &QVariantAnimation::valueChanged, this, [this](const QVariant &shown) {
        _shown = shown.toDouble();
        place();
    });
    connect(&_sliding, &QVariantAnimation::finished, this, [this] {
        // The effect is needed only during the slide. Removing it lets the panel draw directly
        // again.
        _panel->setGraphicsEffect(nullptr);
        if (_isFinished)
            deleteLater();
    });
    // Comes before show, so that the first picture has the panel transparent and above its final
    // place.
    place();
    show();
    raise();
    // Needed because setParent hides a widget.
    _panel->show();
    _panel->setFocus();
    slide(true);
}

void QMDocumentModalSession::finish() {
    if (_isFinished)
        return;
    // Set before the focus goes back, or keepFocus would return it to the panel at once.
    _isFinished = true;
    turnOnShortcuts();
    // Lets the mouse reach the window while the panel is still sliding out.
    setAttribute(Qt::WA_TransparentForMouseEvents);
    if (_lastFocus)
        _lastFocus->setFocus();
    _panel->setEnabled(false);
    slide(false);
}

/// Turns off the shortcuts of the window, which would handle keys of the panel.
void QMDocumentModalSession::turnOffShortcuts() {
    for (QShortcut *shortcut : parentWidget()->findChildren<QShortcut *>()) {
        const auto *owner = qobject_cast<QWidget *>(shortcut->parent());
        // Shortcuts that were already off are not noted, so turnOnShortcuts won't enable them by
        // mistake. The search also finds those of the panel, which is by now inside the window,
        // and they must keep working.
        if (!shortcut->isEnabled() || owner == _panel || _panel->isAncestorOf(owner))
            continue;
        shortcut->setEnabled(false);
        _shortcuts.emplace_back(shortcut);
    }
}

void QMDocumentModalSession::turnOnShortcuts() {
    for (const QPointer<QShortcut> &shortcut : _shortcuts)
        if (shortcut)
            shortcut->setEnabled(true);
}

const platform::CommandTable &QMDocumentModalSession::commands() const {
    static const platform::CommandTable none;
    return none;
}

// Skips the window and goes straight to the application, which leaves only its commands available.
platform::CommandTarget *QMDocumentModalSession::nextTarget() const {
    return dynamic_cast<platform::CommandTarget *>(QCoreApplication::instance());
}

/// Returns the focus to the panel, because views take it when their content changes.
void QMDocumentModalSession::keepFocus(const QWidget *now) {
    // The focus is null when the application loses it, and other windows may keep it. Only a
    // widget of this window outside the panel has to give it back.
    if (!_isFinished && now && now->window() == window() && !isAncestorOf(now))
        _panel->setFocus();
}

void QMDocumentModalSession::slide(bool in) {
    const bool isAnimated = isVisible() && style()->styleHint(QStyle::SH_Widget_Animation_Duration) > 0;
    _panel->setGraphicsEffect(new QGraphicsOpacityEffect);
    _sliding.stop();
    // Without animation the duration is 0: the value jumps to its end and finished is still
    // emitted, on which the deletion depends.
    _sliding.setDuration(isAnimated ? SlideMilliseconds : 0);
    _sliding.setEasingCurve(QEasingCurve::OutCubic);
    // Starts from the current value, so that finish during the slide in turns the panel round
    // where it is.
    _sliding.setStartValue(_shown);
    _sliding.setEndValue(in ? 1.0 : 0.0);
    _sliding.start();
}

/// Covers everything except for the menu bar. The panel is placed below the toolbar, and is never wider than
/// the window.
void QMDocumentModalSession::place() {
    const auto *window = qobject_cast<QMainWindow *>(parentWidget());
    // QRect::bottom is the last row inside, hence the 1: a menu bar of 24 pixels at the top gives
    // 24.
    const int menuBar = window && window->menuWidget() ? window->menuWidget()->geometry().bottom() + 1 : 0;
    // Measured from the top of this widget, which begins below the menu bar. If the central widget
    // is at 64 and the menu bar takes 24, the panel ends its slide at 40.
    const int top = window && window->centralWidget() ? window->centralWidget()->y() - menuBar : 0;
    setGeometry(parentWidget()->rect().adjusted(0, menuBar, 0, 0));
    // In a window 500 wide, a panel that prefers 600 gets 484, unless its minimum is larger. When
    // _shown is 0.5, it sits 17 pixels above its final place.
    const int panelWidth = std::max(std::min(_panel->sizeHint().width(), width() - 2 * Margin),
                                    _panel->minimumSizeHint().width());
    _panel->setGeometry((width() - panelWidth) / 2, top - int((1 - _shown) * SlideHeight), panelWidth,
                        _panel->heightForWidth(panelWidth));
    if (auto *effect = dynamic_cast<QGraphicsOpacityEffect *>(_panel->graphicsEffect()))
        effect->setOpacity(_shown);
    update();
}

void QMDocumentModalSession::paintEvent(QPaintEvent *) {
    QPainter(this).fillRect(rect(), QColor::fromRgbF(0, 0, 0, float(_dimming * _shown)));
}

// Only watches: returning false lets the window handle the event as usual.
bool QMDocumentModalSession::eventFilter(QObject *, QEvent *event) {
    if (event->type() == QEvent::Resize || event->type() == QEvent::LayoutRequest)
        place();
    return false;
}

/// Events that the panel doesn't handle arrive here, and must not reach the window.
bool QMDocumentModalSession::event(QEvent *event) {
    switch (event->type()) {
    case QEvent::Wheel:
    case QEvent::NativeGesture:
        return passOn(*event);
    // A click beside the panel returns the keyboard to it and is then swallowed like the other
    // events below.
    case QEvent::MouseButtonPress:
        _panel->setFocus();
        [[fallthrough]];
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::ContextMenu:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        event->accept();
        return true;
    case QEvent::LayoutRequest: // the panel has changed its size
        place();
        return true;
    default:
        return QWidget::event(event);
    }
}

/// Passes an event to the widget below, and then to its parents until one accepts it. Qt does that only for
/// events from outside.
bool QMDocumentModalSession::passOn(QEvent &event) {
    const QPointF place = static_cast<QSinglePointEvent &>(event).globalPosition();
    // childAt skips widgets that are transparent for the mouse, so it finds what lies under this
    // one. Afterwards the attribute gets the value that finish may have given it.
    setAttribute(Qt::WA_TransparentForMouseEvents);
    QWidget *widget = parentWidget()->childAt(parentWidget()->mapFromGlobal(place.toPoint()));
    setAttribute(Qt::WA_TransparentForMouseEvents, _isFinished);
    if (event.type() == QEvent::NativeGesture)
        return QCoreApplication::sendEvent(parentWidget(), &event);
    const auto &wheel = static_cast<QWheelEvent &>(event);
    for (bool isTaken = false; widget && !isTaken;
         widget = widget->isWindow() ? nullptr : widget->parentWidget()) {
        // Each receiver needs a copy with the position in its own coordinates. The loop ends with
        // the first widget that accepts it, or after the window.
        QWheelEvent copy(widget->mapFromGlobal(place), place, wheel.pixelDelta(), wheel.angleDelta(),
                         wheel.buttons(), wheel.modifiers(), wheel.phase(), wheel.inverted(), wheel.source());
        isTaken = QCoreApplication::sendEvent(widget, &copy) && copy.isAccepted();
    }
    event.accept();
    return true;
}

/// Keeps the focus inside the panel.
bool QMDocumentModalSession::focusNextPrevChild(bool next) {
    QWidget *const from = window()->focusWidget();
    // The focus chain is a ring through the whole window, so the search skips widgets outside the
    // panel and ends when it is back at its start. Without a focus widget it doesn't begin.
    for (QWidget *widget = from; widget;) {
        widget = next ? widget->nextInFocusChain() : widget->previousInFocusChain();
        if (widget == from)
            break;
        if (_panel->isAncestorOf(widget) && widget->isVisible() && widget->isEnabled() &&
            widget->focusPolicy() & Qt::TabFocus) {
            widget->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
            return true;
        }
    }
    return false;
}
