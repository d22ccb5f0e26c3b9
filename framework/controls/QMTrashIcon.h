#pragma once

#include <QCoreApplication>
#include <QToolButton>

/// Rows that are dropped here leave the table that they come from. A table lets go of them by putting their
/// numbers into the drag, as a property list under the format below.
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
