#include "framework/controls/QMTableView.h"

#include <QDropEvent>
#include <QKeyEvent>
#include <QPainter>

using platform::CommandItem;
using platform::CommandTable;

static constexpr int HintMargin = 12;

const CommandTable &QMTableView::commands() const {
    static const CommandTable table = CommandTable()
                                          .add("selectAll:", &QMTableView::selectAll)
                                          .add("clear:", &QMTableView::deleteRequested);
    return table;
}

bool QMTableView::validate(CommandItem &item) {
    if (item.command == "selectAll:")
        return model() && model()->rowCount(rootIndex()) > 0;
    return selectionModel() && selectionModel()->hasSelection();
}

/// Passes over QTableView, which would tell screen readers that the focus is here, if it isn't.
void QMTableView::currentChanged(const QModelIndex &current, const QModelIndex &previous) {
    if (hasFocus())
        QTableView::currentChanged(current, previous);
    else
        QAbstractItemView::currentChanged(current, previous);
}

void QMTableView::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Delete)
        platform::perform({.command = "clear:"}, this);
    else
        QTableView::keyPressEvent(event);
}

void QMTableView::selectRows(int first, int count) {
    if (count == 0)
        return;
    setCurrentIndex(model()->index(first, 0));
    selectionModel()->select({model()->index(first, 0), model()->index(first + count - 1, 0)},
                             QItemSelectionModel::ClearAndSelect);
}

/// Changes a move to a copy. Otherwise the source of the drag would delete the rows that are selected there.
void QMTableView::dropEvent(QDropEvent *event) {
    if (event->source() != this)
        event->setDropAction(Qt::CopyAction);
    QTableView::dropEvent(event);
    event->setDropAction(Qt::CopyAction);
}

void QMTableView::paintEvent(QPaintEvent *event) {
    QTableView::paintEvent(event);
    if (_hint.isEmpty() || !model() || model()->rowCount(rootIndex()) > 0)
        return;
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect().adjusted(HintMargin, 0, -HintMargin, 0),
                     Qt::AlignCenter | Qt::TextWordWrap, _hint);
}

#include "moc_QMTableView.cpp"
