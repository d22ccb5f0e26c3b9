#pragma once

#include "platform/desktop/Commands.h"

#include <QTableView>

/// A table with the commands Select All and Delete. The Delete key works, too.
class QMTableView : public QTableView, public platform::CommandTarget {
    Q_OBJECT
public:
    using QTableView::QTableView;

    /// Sets a text that is shown while the table has no rows.
    void setHint(const QString &hint) { _hint = hint; }
    void selectRows(int first, int count);

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

Q_SIGNALS:
    /// Emitted when the user wants to delete the selected rows. The owner of the data removes them.
    void deleteRequested();

protected:
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void keyPressEvent(QKeyEvent *event) override;
    /// Rows from elsewhere are copied. Rows that are dragged within the table are moved by its model.
    void dropEvent(QDropEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QString _hint;
};
