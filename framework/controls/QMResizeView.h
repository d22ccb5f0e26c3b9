#pragma once

#include <QWidget>

/// The handle on the left edge of a track's effects panel, which it lies in: dragged, it makes the panel
/// wider or narrower. The width that the user leaves it with is that of all panels, in the user defaults
/// under "QMEffectsViewSize".
class QMResizeView : public QWidget {
    Q_OBJECT
public:
    static constexpr int MinimumPanel = 120;

    explicit QMResizeView(QWidget *panel = nullptr);
    QSize sizeHint() const override { return {9, 100}; }

Q_SIGNALS:
    /// The user made the panel too narrow to be of use. It has its old width again, for the next time.
    void hidePanel();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void setPanelWidth(int width);

    int _pressedAt = 0; ///< on the screen
    int _widthBefore = 0;
    bool _tooNarrow = false;
};
