#pragma once

#include <QFrame>

/// A panel in the corner of a window that shows the tasks working on its content. The window stays usable.
class TaskPanel : public QFrame {
public:
    /// Returns the panel of a window, and creates it if there is none.
    static TaskPanel &of(QWidget &window);

    void addView(QWidget *view);
    void removeView(QWidget *view); ///< deletes the panel when its last view is removed

private:
    explicit TaskPanel(QWidget *window);
    bool eventFilter(QObject *window, QEvent *event) override;
    void place();
};
