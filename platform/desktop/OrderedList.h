#pragma once

#include <QListWidget>

namespace platform {

/// A list whose rows the user puts in order: by dragging, with Alt and an arrow key, or with buttons that
/// the form connects to moveUp() and moveDown().
class OrderedList : public QListWidget {
    Q_OBJECT
public:
    explicit OrderedList(QWidget *parent = nullptr);
    QList<int> selectedRows() const; ///< from the top

public Q_SLOTS:
    /// The selected rows, and by one.
    void moveUp();
    void moveDown();

protected:
    void keyPressEvent(QKeyEvent *event) override;
};

} // namespace platform
