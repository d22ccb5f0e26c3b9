#pragma once

#include <QWidget>

/// The handle at the left edge of a track's effects panel. Dragging it changes the width of the panel. All
/// panels share the last width, which is stored in the user defaults under "QMEffectsViewSize".
class QMResizeView : public QWidget {
    Q_OBJECT
public:
    static constexpr int MinimumPanel = 120;

    explicit QMResizeView(QWidget *panel = nullptr);
    QSize sizeHint() const override { return {9, 100}; }

Q_SIGNALS:
    /// Emitted when the user has made the panel too narrow to be useful. The panel has its old width again,
    /// for the next time that it is shown.
    void hidePanel();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void setPanelWidth(int width);

    int _pressedAt = 0; ///< x of the mouse on the screen
    int _widthBefore = 0;
    bool _tooNarrow = false;
};
