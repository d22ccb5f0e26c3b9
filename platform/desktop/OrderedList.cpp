#include "platform/desktop/OrderedList.h"

#include <QDropEvent>
#include <QKeyEvent>
#include <QPainter>
#include <algorithm>

namespace platform {

OrderedList::OrderedList(QWidget *parent) : QListWidget(parent) {
    setSelectionMode(ExtendedSelection);
    setDragDropMode(InternalMove);
    setWordWrap(true);
    setResizeMode(Adjust);
}

QList<int> OrderedList::selectedRows() const {
    QList<int> rows;
    for (const QModelIndex &index : selectedIndexes())
        rows << index.row();
    std::ranges::sort(rows);
    return rows;
}

void OrderedList::selectRows(int first, int count) {
    clearSelection();
    for (int row = first; row < first + count; ++row)
        setCurrentRow(row, QItemSelectionModel::Select);
}

void OrderedList::setRemovable(const QString &hint) { _hint = hint; }

const CommandTable &OrderedList::commands() const {
    static const CommandTable fixed;
    static const CommandTable removable =
        CommandTable().add("clear:", &OrderedList::removeSelected).add("selectAll:", &OrderedList::selectAll);
    return _hint.isEmpty() ? fixed : removable;
}

bool OrderedList::validate(CommandItem &item) {
    return item.command == "clear:" ? selectionModel()->hasSelection() : count() > 0;
}

void OrderedList::removeSelected() { qDeleteAll(selectedItems()); }

void OrderedList::moveUp() {
    const QList<int> rows = selectedRows();
    if (!rows.contains(0))
        for (const int row : rows)
            model()->moveRow({}, row, {}, row - 1);
}

void OrderedList::moveDown() {
    QList<int> rows = selectedRows();
    std::ranges::reverse(rows);
    if (!rows.contains(count() - 1))
        for (const int row : rows)
            model()->moveRow({}, row, {}, row + 2);
}

void OrderedList::keyPressEvent(QKeyEvent *event) {
    if (event->modifiers() == Qt::AltModifier && event->key() == Qt::Key_Up)
        return moveUp();
    if (event->modifiers() == Qt::AltModifier && event->key() == Qt::Key_Down)
        return moveDown();
    if (!_hint.isEmpty() && (event->key() == Qt::Key_Delete || event->key() == Qt::Key_Backspace))
        return removeSelected();
    QListWidget::keyPressEvent(event);
}

/// Changes the drop action to a copy. After a move, the source of the drag would delete its data: another
/// list its rows, a file manager its files.
void OrderedList::dropEvent(QDropEvent *event) {
    QListWidget::dropEvent(event); // accepts the action that the desktop has proposed
    if (event->source() != this)
        event->setDropAction(Qt::CopyAction);
}

void OrderedList::paintEvent(QPaintEvent *event) {
    QListWidget::paintEvent(event);
    if (count() > 0 || _hint.isEmpty())
        return;
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect().adjusted(12, 0, -12, 0), int(Qt::AlignCenter) | Qt::TextWordWrap,
                     _hint);
}

} // namespace platform

#include "moc_OrderedList.cpp"
