#pragma once

#include <QCoreApplication>
#include <QToolButton>

/// A button that removes rows which are dropped on it from their table. To support this, a table puts the row
/// numbers into the drag, as a property list in the format below.
class QMTrashIcon : public QToolButton {
    Q_OBJECT
public:
    static constexpr auto RowsFormat = "MOVED_Action_ROWS_TYPE";

    explicit QMTrashIcon(QWidget *parent = nullptr);

protected:
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
};
