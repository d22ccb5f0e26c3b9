#pragma once

#include <QFrame>

/// Lies in a corner of a window while tasks work on what the window shows, which stays usable.
class TaskPanel : public QFrame {
public:
    /// The one of a window, which is made where there is none yet.
    static TaskPanel &of(QWidget &window);

    void addView(QWidget *view);
    void removeView(QWidget *view); ///< without one, the panel goes

private:
    explicit TaskPanel(QWidget *window);
    bool eventFilter(QObject *window, QEvent *event) override;
    void place();
};
