#pragma once

#include <QKeyEvent>
#include <QScrollArea>

/// Scrolls the tracks of a window up and down. Keys and turns of the wheel that mean something else go on to
/// the window.
class QMScrollView : public QScrollArea {
    Q_OBJECT
public:
    explicit QMScrollView(QWidget *parent = nullptr);

Q_SIGNALS:
    void resized(); ///< its viewport

protected:
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override { event->ignore(); }
};
