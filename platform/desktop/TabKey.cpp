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

static QList<QWidget *> controlsOf(const QWidget &window) {
    QList<QWidget *> controls = window.findChildren<QWidget *>();
    controls.removeIf(
        [&](const QWidget *control) { return control->window() != &window || !takesFocus(*control); });
    return controls;
}

namespace {

struct Placed {
    QWidget *control;
    QRect place;
};
using Block = std::vector<Placed>;

/// Cuts a block where a line goes through it without touching a control: into rows, or into columns.
std::vector<Block> cut(Block block, Qt::Orientation line) {
    const auto start = [&](const Placed &each) {
        return line == Qt::Horizontal ? each.place.top() : each.place.left();
    };
    const auto end = [&](const Placed &each) {
        return line == Qt::Horizontal ? each.place.bottom() : each.place.right();
    };
    std::ranges::stable_sort(block, {}, start);
    std::vector<Block> parts;
    int last = 0;
    for (const Placed &each : block) {
        if (parts.empty() || start(each) > last)
            parts.emplace_back();
        parts.back().push_back(each);
        last = parts.back().size() == 1 ? end(each) : std::max(last, end(each));
    }
    return parts;
}

/// Adds the controls of a block as one reads them: row by row, and beside a control that is as high as
/// several rows, column by column.
void read(const Block &block, QList<QWidget *> &controls) {
    for (const Qt::Orientation line : {Qt::Horizontal, Qt::Vertical})
        if (const std::vector<Block> parts = cut(block, line); parts.size() > 1) {
            for (const Block &part : parts)
                read(part, controls);
            return;
        }
    for (const Placed &each : block)
        controls += each.control;
}

} // namespace

static QList<QWidget *> controlsAsRead(const QWidget &window) {
    Block all;
    for (QWidget *control : controlsOf(window))
        all.push_back({control, {control->mapTo(&window, QPoint()), control->size()}});
    QList<QWidget *> controls;
    read(all, controls);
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

QShortcut *useSpace(QWidget &window, const std::function<void()> &act) {
    if (!window.focusWidget())
        window.setFocus(); // otherwise the first control would get the focus
    // Shortcuts have priority over the keys of a control with the focus.
    auto *space = new QShortcut(Qt::Key_Space, &window);
    space->setAutoRepeat(false);
    QObject::connect(space, &QShortcut::activated, &window, [act] {
        if (auto *button = qobject_cast<QAbstractButton *>(QApplication::focusWidget()))
            button->click();
        else
            act();
    });
    return space;
}

void keepFocusFromMouse(QWidget &part) {
    for (auto *button : part.findChildren<QAbstractButton *>())
        if (button->focusPolicy() != Qt::NoFocus)
            button->setFocusPolicy(Qt::TabFocus);
}

} // namespace platform
