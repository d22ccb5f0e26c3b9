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

    /// Allows the user to remove rows. The hint is shown while the list is empty.
    void setRemovable(const QString &hint);
    const CommandTable &commands() const override;
    bool validate(CommandItem &item) override;

public Q_SLOTS:
    /// Both move the selected rows by one.
    void moveUp();
    void moveDown();
    void removeSelected();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    QString _hint; ///< if empty, rows can't be removed
};

} // namespace platform
