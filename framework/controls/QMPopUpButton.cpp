#include "framework/controls/QMPopUpButton.h"

#include <QApplication>
#include <QKeyEvent>
#include <chrono>

using namespace std::chrono_literals;

QMPopUpButton::QMPopUpButton(QWidget *parent) : QToolButton(parent) {
    setPopupMode(MenuButtonPopup);
    setAutoRaise(true);
    _hold.setSingleShot(true);
    _hold.setInterval(500ms);
    connect(&_hold, &QTimer::timeout, this, &QMPopUpButton::openMenu);
}

void QMPopUpButton::openMenu() {
    setDown(false); // so that releasing the button isn't a click
    showMenu();
}

void QMPopUpButton::mousePressEvent(QMouseEvent *event) {
    QToolButton::mousePressEvent(event);
    _pressed = event->pos();
    if (isDown())
        _hold.start();
}

void QMPopUpButton::mouseMoveEvent(QMouseEvent *event) {
    QToolButton::mouseMoveEvent(event);
    if ((event->pos() - _pressed).manhattanLength() >= QApplication::startDragDistance())
        _hold.stop();
}

void QMPopUpButton::mouseReleaseEvent(QMouseEvent *event) {
    _hold.stop();
    QToolButton::mouseReleaseEvent(event);
}

void QMPopUpButton::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Down)
        showMenu();
    else
        QToolButton::keyPressEvent(event);
}
