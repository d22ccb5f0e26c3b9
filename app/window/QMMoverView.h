#pragma once

#include <QWidget>

/// The handle below the overview: dragged, it makes that higher or lower.
class QMMoverView : public QWidget {
    Q_OBJECT
public:
    static constexpr int Lowest = 70, Highest = 200;

    /// Moves the lower edge of that view.
    explicit QMMoverView(QWidget *view, QWidget *parent = nullptr);
    QSize sizeHint() const override { return {100, 7}; }

Q_SIGNALS:
    /// The user wants the view to have another height.
    void resizeTo(int height);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void askFor(int height);

    QWidget *const _view;
    int _pressedAt = 0; ///< on the screen
    int _heightBefore = 0;
};
