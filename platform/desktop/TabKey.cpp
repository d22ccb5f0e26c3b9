#include "platform/desktop/TabKey.h"

#include <QAbstractButton>
#include <QApplication>
#include <QShortcut>
#include <QToolBar>
#include <QToolButton>
#include <algorithm>

namespace platform {

bool takesFocus(const QWidget &control) {
    const bool isOnToolBar =
        qobject_cast<const QToolButton *>(&control) && qobject_cast<const QToolBar *>(control.parentWidget());
    return (control.focusPolicy() & Qt::TabFocus || isOnToolBar) && !control.focusProxy() &&
           control.isVisible() && control.isEnabled();
}

static QRect placeIn(const QWidget &window, const QWidget *control) {
    return {control->mapTo(&window, QPoint()), control->size()};
}

static QList<QWidget *> controlsOf(const QWidget &window) {
    QList<QWidget *> controls = window.findChildren<QWidget *>();
    controls.removeIf(
        [&](const QWidget *control) { return control->window() != &window || !takesFocus(*control); });
    return controls;
}

/// Sorts controls by rows. A control belongs to a row if its middle is above the lower edge of the row's
/// first control.
static QList<QWidget *> controlsAsRead(const QWidget &window) {
    QList<QWidget *> controls = controlsOf(window);
    const auto middle = [&](const QWidget *control) { return placeIn(window, control).center().y(); };
    const auto left = [&](const QWidget *control) { return placeIn(window, control).left(); };
    std::ranges::stable_sort(controls, {}, middle);
    for (auto row = controls.begin(); row != controls.end();) {
        const int lowest = placeIn(window, *row).bottom();
        const auto next = std::find_if(row, controls.end(), [&](const QWidget *control) {
            return placeIn(window, control).center().y() > lowest;
        });
        std::ranges::stable_sort(row, next, {}, left);
        row = next;
    }
    return controls;
}

bool moveFocusAsRead(QWidget &window, bool forwards) {
    QWidget *const here = window.focusWidget();
    if (here && !here->isEnabled()) {
        window.setFocus();
        return true;
    }
    const QList<QWidget *> controls = controlsAsRead(window);
    if (controls.isEmpty())
        return false;
    const qsizetype count = controls.size(), place = controls.indexOf(here);
    const qsizetype next = forwards ? place + 1 : (place < 0 ? count : place) + count - 1;
    controls[next % count]->setFocus(forwards ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

void useSpace(QWidget &window, const std::function<void()> &act) {
    if (!window.focusWidget())
        window.setFocus(); // otherwise the first control would get the focus
    // Shortcuts have priority over the keys of a control with the focus.
    auto *space = new QShortcut(Qt::Key_Space, &window);
    QObject::connect(space, &QShortcut::activated, &window, [act] {
        if (auto *button = qobject_cast<QAbstractButton *>(QApplication::focusWidget()))
            button->click();
        else
            act();
    });
}

} // namespace platform
