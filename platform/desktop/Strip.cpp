#include "platform/desktop/Strip.h"

#include "platform/system/UserDefaults.h"

#include <QContextMenuEvent>
#include <QCoreApplication>
#include <QHBoxLayout>
#include <QMenu>
#include <QPushButton>
#include <algorithm>

namespace platform {

Strip::Strip(QWidget *window, const Arrangement &arrangement, const Make &make) :
    QWidget(window), _arrangement(arrangement), _make(make), _layout(new QHBoxLayout(this)) {
    setAutoFillBackground(true);
    hide();
    window->installEventFilter(this);
    UserDefaults::standard().observe(this, "QMShowStrip", &Strip::follow);
    if (!arrangement.key.isEmpty())
        UserDefaults::standard().observe(this, arrangement.key, &Strip::followArrangement);
    showOrHide();
}

QPushButton *Strip::dress(QPushButton *button, const QColor &colour) {
    button->setFocusPolicy(Qt::NoFocus);
    button->setAutoDefault(false);
    // Desktops would use a lighter version of a palette's colour, on which the title is hard to read.
    if (colour.isValid())
        button->setStyleSheet(QString("QPushButton { background: %1; color: white; border-radius: 3px; "
                                      "min-width: 80px } QPushButton:pressed { background: %2 } "
                                      "QPushButton:disabled { background: gray }")
                                  .arg(colour.name(), colour.darker(130).name()));
    button->setMinimumHeight(36);
    return button;
}

void Strip::reload() {
    for (const Item &item : std::exchange(_items, {}))
        delete item.widget;
    while (QLayoutItem *space = _layout->takeAt(0))
        delete space;
    for (const QString &identifier : _arrangement.current()) {
        if (identifier == Space) {
            _layout->addStretch();
        } else if (const Item item = _make(identifier); item.widget) {
            _layout->addWidget(item.widget);
            _items << item;
        }
    }
    place();
}

void Strip::followArrangement(const Notice &) {
    if (!isHidden())
        reload();
}

/// The content of the window keeps its size when the strip appears or disappears.
void Strip::showOrHide() {
    const bool wanted = UserDefaults::standard().boolean("QMShowStrip");
    if (wanted != isHidden())
        return;
    if (wanted)
        reload();
    setVisible(wanted);
    const int height = wanted ? sizeHint().height() : 0;
    const int before = window()->contentsMargins().bottom();
    window()->setContentsMargins(0, 0, 0, height);
    if (window()->isVisible() && !window()->isMaximized() && !window()->isFullScreen())
        window()->resize(window()->width(), window()->height() + height - before);
    place();
}

void Strip::place() {
    const int height = window()->contentsMargins().bottom();
    setGeometry(0, window()->height() - height, window()->width(), height);

    QList<Item> shown = _items;
    std::ranges::stable_sort(shown, std::greater(), &Item::priority);
    for (const Item &item : shown)
        item.widget->show();
    while (!shown.isEmpty() && _layout->minimumSize().width() > width())
        shown.takeLast().widget->hide();
}

bool Strip::eventFilter(QObject *, QEvent *event) {
    if (event->type() == QEvent::Resize && !isHidden())
        place();
    return false;
}

void Strip::contextMenuEvent(QContextMenuEvent *event) {
    if (_arrangement.choice.isEmpty())
        return;
    QMenu menu;
    menu.addAction(QCoreApplication::translate("Strip", "Arrange..."), this, &Strip::arrange);
    menu.exec(event->globalPos());
}

void Strip::arrange() {
    _arrangement.ask(window(), QCoreApplication::translate("Strip", "Arrange the Strip"));
}

} // namespace platform
