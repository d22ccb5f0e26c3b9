/*
 * Shows an ActionList and turns clicks, keys and commands into calls to the list or the
 * controller. The constructor finds out once whether the list is a FavouriteList, and this decides
 * which selection, dragging and commands the table allows. Applying an action goes to the
 * controller; the list answers with arrived(), which makes the table select the rows concerned.
 */
#include "app/actions/ActionTable.h"

#include "app/actions/ActionList.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMimeData>
#include <set>

using platform::CommandItem;
using platform::CommandTable;

ActionTable::ActionTable(ActionList *list, const QString &hint) :
    _list(*list), _favourites(qobject_cast<FavouriteList *>(list)) {
    setHint(hint);
    setModel(list);
    setSelectionMode(_favourites ? ExtendedSelection : SingleSelection);
    setEditTriggers(EditKeyPressed);
    setDragDropMode(_favourites ? DragDrop : DragOnly);
    setDefaultDropAction(_favourites ? Qt::MoveAction : Qt::CopyAction);
    setDragDropOverwriteMode(false);
    setAccessibleName(list->headerData(0, Qt::Horizontal, Qt::DisplayRole).toString());
    horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);

    connect(list, &ActionList::arrived, this, &ActionTable::selectRows);
    connect(this, &QTableView::doubleClicked, this, &ActionTable::performCurrent);
    connect(this, &QMTableView::deleteRequested, this, &ActionTable::removeSelected);
}

const CommandTable &ActionTable::commands() const {
    static const CommandTable last = CommandTable(QMTableView::commands()).add("copy:", &ActionTable::copy);
    static const CommandTable favourites = CommandTable(last).add("paste:", &ActionTable::paste);
    return _favourites ? favourites : last;
}

bool ActionTable::validate(CommandItem &item) {
    if (item.command == "paste:")
        return FavouriteList::canPaste(QGuiApplication::clipboard()->mimeData());
    // Recent actions refuse "clear:" here; the palette has a button for clearing them.
    return (item.command != "clear:" || _favourites) && QMTableView::validate(item);
}

void ActionTable::performCurrent() {
    if (!selectionModel()->hasSelection())
        return;
    // A copy, because the list may change.
    const QMRecordedAction action = _list.actions()[currentIndex().row()];
    QMActionController::sharedInstance().perform(action);
}

void ActionTable::copy() {
    QMimeData *data = _list.mimeData(selectedIndexes());
    QGuiApplication::clipboard()->setMimeData(data);
}

void ActionTable::paste() {
    // Without a current row, the index is -1 and the actions go to the top. Only favourites have
    // this command, so the pointer isn't null.
    _favourites->paste(*QGuiApplication::clipboard()->mimeData(), std::max(0, currentIndex().row()));
}

void ActionTable::removeSelected() {
    // From the last to the first, so that the remaining indices stay valid.
    std::set<int, std::greater<>> rows;
    for (const QModelIndex &index : selectedIndexes())
        rows.insert(index.row());
    for (const int row : rows)
        _favourites->removeRow(row);
}

void ActionTable::keyPressEvent(QKeyEvent *event) {
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // Enter on the keypad comes with a modifier of its own, which must not count. Shift+Return and
    // the like go to the base class.
    if (!isReturn || event->modifiers() & ~Qt::KeypadModifier)
        return QMPaletteTable::keyPressEvent(event);
    // While a name is being typed, Return must not apply the action.
    if (state() != EditingState)
        performCurrent();
}

/// Selects an action. With Alt, it can be renamed at once.
void ActionTable::mousePressEvent(QMouseEvent *event) {
    QMPaletteTable::mousePressEvent(event);
    // AllEditTriggers forces the editor open although only the edit key is set as a trigger. Rows
    // without ItemIsEditable, such as recent actions, still refuse.
    if (event->modifiers() == Qt::AltModifier)
        edit(indexAt(event->pos()), AllEditTriggers, nullptr);
}

#include "moc_ActionTable.cpp"
