/*
 * Builds the palette from two tables, with the recent actions above, the favourites below and the
 * buttons between them. The buttons add the chosen action to the favourites or clear the history,
 * and the trash sends a command to the lower table. The palette also offers "lastAction:", which
 * takes the newest action straight from the controller, so it doesn't depend on a selection.
 */
#include "app/actions/ActionPalette.h"

#include "app/actions/ActionList.h"
#include "app/actions/ActionTable.h"
#include "framework/controls/QMTrashIcon.h"

#include <QPushButton>
#include <QSplitter>
#include <QVBoxLayout>

using platform::CommandItem;
using platform::CommandTable;

static QMActionController &actionController() { return QMActionController::sharedInstance(); }

ActionPalette::ActionPalette() :
    QMPaletteDelegate("QMLastActions"), _last(new ActionList(this)), _favourites(new FavouriteList(this)) {
    setWindowTitle(tr("Actions"));
    resize(300, 320);
    _favouritesTable = new ActionTable(_favourites, tr("Drag actions here to keep them."));
    auto *panes = new QSplitter(Qt::Vertical);
    panes->addWidget(upperPane());
    panes->addWidget(_favouritesTable);
    panes->setStretchFactor(0, 1);
    panes->setStretchFactor(1, 0);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(panes);

    // The selection model belongs to the table's current model. ActionTable sets that model when
    // it is created, so upperPane() must have run before this.
    connect(_lastTable->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &ActionPalette::updateButtons);
    // A model reset clears the selection without selectionChanged, so it needs a connection of its
    // own. This also keeps the Clear button right, since show() resets the model whenever the
    // number of rows changes.
    connect(_last, &QAbstractItemModel::modelReset, this, &ActionPalette::updateButtons);
    updateButtons();
    _lastTable->setFocus();
    awake();
}

/// Returns the upper list with the controls between both lists.
QWidget *ActionPalette::upperPane() {
    auto *pane = new QWidget;
    auto *column = new QVBoxLayout(pane);
    column->setContentsMargins({});
    column->setSpacing(0);
    _lastTable = new ActionTable(
        _last, tr("Effects that you apply are listed here.\nDouble-click one to apply it again."));
    column->addWidget(_lastTable, 1);

    auto *row = new QHBoxLayout;
    row->setContentsMargins(6, 6, 6, 6);
    row->setSpacing(6);
    row->addWidget(_addButton = new QPushButton(tr("Add to Favorites")));
    row->addWidget(_clearButton = new QPushButton(tr("Clear")));
    row->addStretch();
    auto *trash = new QMTrashIcon;
    row->addWidget(trash);
    column->addLayout(row);
    for (QPushButton *button : {_addButton, _clearButton})
        // Otherwise, the space bar would press the button again after a click, instead of playing.
        button->setFocusPolicy(Qt::TabFocus);
    connect(_addButton, &QPushButton::clicked, this, &ActionPalette::addFavourite);
    connect(_clearButton, &QPushButton::clicked, this, [] { actionController().clear(); });
    connect(trash, &QMTrashIcon::clicked, this,
            [this] { platform::perform({.command = "clear:"}, _favouritesTable); });
    return pane;
}

void ActionPalette::updateButtons() {
    _addButton->setEnabled(_lastTable->selectionModel()->hasSelection());
    _clearButton->setEnabled(_last->rowCount() > 0);
}

// Relies on updateButtons() to disable the button while nothing is selected, since the row isn't
// checked here.
void ActionPalette::addFavourite() { _favourites->add(_last->actions()[_lastTable->currentIndex().row()]); }

const CommandTable &ActionPalette::commands() const {
    static const CommandTable table =
        CommandTable(QMPaletteDelegate::commands()).add("lastAction:", &ActionPalette::lastAction);
    return table;
}

/// Shows the last action's name in the menu entry.
bool ActionPalette::validate(CommandItem &item) {
    if (item.command != "lastAction:")
        return QMPaletteDelegate::validate(item);
    // The calls of last() here and in lastAction() need a list that isn't empty. lastAction() has
    // no such test itself.
    if (actionController().actions().isEmpty())
        return false;
    // The title is set before the final test, so the entry names the action even if it can't be
    // performed now.
    item.title = tr("Repeat %1").arg(actionController().lastName());
    return actionController().canPerform(actionController().actions().last());
}

void ActionPalette::lastAction() {
    // A copy, because repeating the action records it again.
    const QMRecordedAction action = actionController().actions().last();
    actionController().perform(action);
}
