#pragma once

#include <QKeyEvent>
#include <QScrollArea>

/// Scrolls the tracks of a window vertically. Keys and wheel turns with another meaning are passed on to the
/// window.
class QMScrollView : public QScrollArea {
    Q_OBJECT
public:
    explicit QMScrollView(QWidget *parent = nullptr);

Q_SIGNALS:
    void resized(); ///< the viewport has another size

protected:
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override { event->ignore(); }
};
