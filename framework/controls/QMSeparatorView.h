#pragma once

#include <QWidget>

/// The line that shows between which tracks a dragged one will come to lie.
class QMSeparatorView : public QWidget {
public:
    explicit QMSeparatorView(QWidget *parent = nullptr);
    QSize sizeHint() const override { return {100, 10}; }

protected:
    void paintEvent(QPaintEvent *event) override;
};
