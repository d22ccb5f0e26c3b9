#include "app/display/ArrangedToolBar.h"

#include "platform/desktop/Appearance.h"
#include "platform/desktop/Commands.h"
#include "platform/system/UserDefaults.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <algorithm>

ArrangedToolBar::ArrangedToolBar(const QString &key, const QStringList &standard,
                                 const std::vector<Item> &items) :
    _items(items), _arrangement{.items = standard, .key = key} {
    for (const Item &item : items)
        _arrangement.choice.emplaceBack(item.identifier, item.title);
    _arrangement.choice.emplaceBack(FlexibleSpace, tr("Flexible Space"));
    _arrangement.choice.emplaceBack(Space, tr("Space"));
    setWindowTitle(tr("Toolbar"));
    setMovable(false);
    setIconSize({20, 20});
    platform::UserDefaults::standard().observe(this, key, &ArrangedToolBar::follow);
    fill();
}

void ArrangedToolBar::arrange() { _arrangement.ask(window(), tr("Customize Toolbar")); }

void ArrangedToolBar::contextMenuEvent(QContextMenuEvent *event) {
    QMenu menu;
    menu.addAction(tr("Customize Toolbar..."), this, &ArrangedToolBar::arrange);
    menu.exec(event->globalPos());
}

void ArrangedToolBar::fill() {
    qDeleteAll(actions());
    for (const QString &identifier : _arrangement.current()) {
        const auto item = std::ranges::find(_items, identifier, &Item::identifier);
        if (item != _items.end())
            add(*item);
        else if (identifier == FlexibleSpace || identifier == Space)
            addSpace(identifier == FlexibleSpace);
    }
}

void ArrangedToolBar::add(const Item &item) {
    if (item.make) {
        addWidget(item.make());
        return;
    }
    QAction *button = platform::addCommand(this, item.title, item.command);
    button->setToolTip(item.toolTip);
    button->setIcon(platform::tintedIcon(":/icons/" + item.icon + ".svg"));
}

void ArrangedToolBar::addSpace(bool flexible) {
    auto *space = new QWidget;
    if (flexible)
        space->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    else
        space->setFixedWidth(16);
    addWidget(space);
}

#include "moc_ArrangedToolBar.cpp"
