#include "app/display/ArrangedToolBar.h"

#include "app/document/QMPlaybackController.h"
#include "app/shell/QMVelmoraApplication.h"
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
    for (const char *space : {FlexibleSpace, SecondFlexibleSpace})
        _arrangement.choice.emplaceBack(space, tr("Flexible Space"));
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
    for (const QString &identifier : _arrangement.current())
        add(identifier);
}

/// Adds an item. Ignores identifiers that don't exist any more.
void ArrangedToolBar::add(const QString &identifier) {
    const auto item = std::ranges::find(_items, identifier, &Item::identifier);
    if (identifier == FlexibleSpace || identifier == SecondFlexibleSpace || identifier == Space)
        addSpace(identifier != Space);
    else if (item != _items.end() && item->add)
        item->add(*this);
    else if (item != _items.end())
        addButton(identifier);
}

/// Adds the command's key to a tool tip.
static QString withKey(const QString &text, const QString &command) {
    const QString key = QMVelmoraApplication::sharedInstance().mainMenu().keyOf(command);
    return key.isEmpty() ? text : text + " (" + key + ')';
}

QAction *ArrangedToolBar::addButton(const QString &identifier) {
    const Item &item = *std::ranges::find(_items, identifier, &Item::identifier);
    QAction *button =
        item.command.isEmpty() ? addAction(item.title) : platform::addCommand(this, item.title, item.command);
    button->setToolTip(withKey(item.toolTip, item.command));
    button->setIcon(platform::tintedIcon(":/icons/" + item.icon + ".svg"));
    return button;
}

void ArrangedToolBar::addPlayButton(const QString &identifier, const QMPlaybackController &playback) {
    QAction *button = addButton(identifier);
    const auto show = [button, &playback] {
        button->setIcon(playback.playImage());
        button->setToolTip(withKey(playback.playName(), "togglePause:"));
    };
    connect(&playback, &QMPlaybackController::playingChanged, button, show);
    show();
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
