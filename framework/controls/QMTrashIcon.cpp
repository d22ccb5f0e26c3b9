#include "framework/controls/QMTrashIcon.h"

#include "platform/base/PropertyList.h"
#include "platform/desktop/Appearance.h"

#include <QAbstractItemView>
#include <QDropEvent>
#include <QMimeData>
#include <functional>
#include <set>

QMTrashIcon::QMTrashIcon(QWidget *parent) : QToolButton(parent) {
    setIcon(platform::tintedIcon(":/icons/trash.svg"));
    setToolTip(tr("Drop actions here to remove them"));
    setAccessibleName(tr("Trash"));
    setAutoRaise(true);
    setFocusPolicy(Qt::TabFocus);
    setAcceptDrops(true);
}

void QMTrashIcon::dragEnterEvent(QDragEnterEvent *event) {
    if (!event->mimeData()->hasFormat(RowsFormat) || !qobject_cast<QAbstractItemView *>(event->source()))
        return;
    event->acceptProposedAction();
    setDown(true);
}

void QMTrashIcon::dragLeaveEvent(QDragLeaveEvent *) { setDown(false); }

void QMTrashIcon::dropEvent(QDropEvent *event) {
    setDown(false);
    const auto list = platform::readPropertyList(event->mimeData()->data(RowsFormat));
    auto *table = qobject_cast<QAbstractItemView *>(event->source());
    if (!list || !table)
        return;
    // Rows are removed from the last one on, so that the others keep their numbers.
    std::set<int, std::greater<>> rows;
    for (const QVariant &row : list->toList())
        rows.insert(row.toInt());
    for (const int row : rows)
        table->model()->removeRow(row);
    table->clearSelection(); // a table removes its selected rows after a drag that moved something
    event->acceptProposedAction();
}

/// A click does nothing.
void QMTrashIcon::mousePressEvent(QMouseEvent *event) { event->ignore(); }

#include "moc_QMTrashIcon.cpp"
