#pragma once

#include "platform/desktop/Commands.h"

#include <QListWidget>

namespace platform {

/// A list whose rows the user puts in order: by dragging, with Alt and an arrow key, or with buttons that
/// the form connects to moveUp() and moveDown().
class OrderedList : public QListWidget, public CommandTarget {
    Q_OBJECT
public:
    explicit OrderedList(QWidget *parent = nullptr);
    QList<int> selectedRows() const; ///< from the top
    void selectRows(int first, int count);

    /// Lets the user remove rows, too. The hint is shown while there are none.
    void setRemovable(const QString &hint);
    const CommandTable &commands() const override;
    bool validate(CommandItem &item) override;

public Q_SLOTS:
    /// The selected rows, and by one.
    void moveUp();
    void moveDown();
    /// The selected rows.
    void removeSelected();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    QString _hint; ///< empty: rows can't be removed
};

} // namespace platform
