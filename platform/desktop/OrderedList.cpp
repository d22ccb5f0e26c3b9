#include "platform/desktop/OrderedList.h"

#include <QKeyEvent>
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
    QListWidget::keyPressEvent(event);
}

} // namespace platform

#include "moc_OrderedList.cpp"
