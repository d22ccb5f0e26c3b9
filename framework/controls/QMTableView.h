#pragma once

#include "platform/desktop/Commands.h"

#include <QTableView>

/// A table with Select All, and with Delete, which the Delete key does as well.
class QMTableView : public QTableView, public platform::CommandTarget {
    Q_OBJECT
public:
    using QTableView::QTableView;

    /// Shown while there are no rows.
    void setHint(const QString &hint) { _hint = hint; }
    void selectRows(int first, int count);

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

Q_SIGNALS:
    /// The user wants the selected rows gone. Whoever keeps them removes them.
    void deleteRequested();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    /// What comes from elsewhere is copied, and what is dragged within the table is moved by its model.
    void dropEvent(QDropEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QString _hint;
};
