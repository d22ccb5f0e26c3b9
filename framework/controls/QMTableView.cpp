#include "framework/controls/QMTableView.h"

#include <QKeyEvent>

using platform::CommandItem;
using platform::CommandTable;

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

void QMTableView::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Delete)
        platform::perform({.command = "clear:"}, this);
    else
        QTableView::keyPressEvent(event);
}

#include "moc_QMTableView.cpp"
