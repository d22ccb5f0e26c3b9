#pragma once

#include <QWidget>

/// The line that shows where a dragged track will be inserted.
class QMSeparatorView : public QWidget {
public:
    explicit QMSeparatorView(QWidget *parent = nullptr);
    QSize sizeHint() const override { return {100, 10}; }

protected:
    void paintEvent(QPaintEvent *event) override;
};
