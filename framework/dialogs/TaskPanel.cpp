#include "framework/dialogs/TaskPanel.h"

#include <QEvent>
#include <QVBoxLayout>
#include <algorithm>

TaskPanel &TaskPanel::of(QWidget &window) {
    for (QObject *child : window.children())
        if (auto *panel = dynamic_cast<TaskPanel *>(child); panel && !panel->layout()->isEmpty())
            return *panel;
    return *new TaskPanel(&window);
}

TaskPanel::TaskPanel(QWidget *window) : QFrame(window) {
    setFrameShape(StyledPanel);
    setAutoFillBackground(true);
    new QVBoxLayout(this);
    layout()->setContentsMargins({});
    layout()->setSpacing(0);
    window->installEventFilter(this);
}

void TaskPanel::addView(QWidget *view) {
    layout()->addWidget(view);
    view->show();
    place();
    show();
    raise();
}

void TaskPanel::removeView(QWidget *view) {
    layout()->removeWidget(view);
    view->hide();
    view->deleteLater();
    if (!layout()->isEmpty())
        return place();
    hide();
    deleteLater();
}

/// Places the panel on the left, since new palettes lie on the right.
void TaskPanel::place() {
    constexpr int Margin = 24, Footer = 64; // the height of the sliders in sound windows, which stay usable
    const QRect inside = parentWidget()->rect().adjusted(Margin, Margin, -Margin, -Footer);
    const QSize size(std::min(400, inside.width()), layout()->sizeHint().height());
    setGeometry(QRect(inside.bottomLeft() - QPoint(0, size.height()), size));
}

bool TaskPanel::eventFilter(QObject *, QEvent *event) {
    if (event->type() == QEvent::Resize)
        place();
    return false;
}
