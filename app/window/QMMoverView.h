#pragma once

#include <QWidget>

/// The handle below the overview. Dragging it changes the overview's height.
class QMMoverView : public QWidget {
    Q_OBJECT
public:
    static constexpr int Lowest = 70, Highest = 200;

    /// Creates a handle for the lower edge of a view.
    explicit QMMoverView(QWidget *view, QWidget *parent = nullptr);
    QSize sizeHint() const override { return {100, 7}; }

Q_SIGNALS:
    /// Emitted when the user drags the view to another height.
    void resizeTo(int height);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void askFor(int height);

    QWidget *const _view;
    int _pressedAt = 0; ///< the pointer's y coordinate on the screen
    int _heightBefore = 0;
};
