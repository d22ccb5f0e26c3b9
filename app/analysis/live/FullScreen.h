#pragma once

#include "platform/system/Session.h"

#include <QLabel>
#include <QPointer>

/// Moves a view out of its window to fill the screen. Any key brings it back, except the space bar, which is
/// left to the view's window.
class FullScreen : public QWidget {
    Q_OBJECT
public:
    /// Shows itself at once, and deletes itself at the end.
    explicit FullScreen(QWidget *view);
    void leave();

Q_SIGNALS:
    void spacePressed();

protected:
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    void fade(double from, double to);
    void giveBack();

    const platform::KeepScreenOn _keepOn;
    QPointer<QWidget> _view; ///< null when the view is back in its window
    QPointer<QLabel> _still; ///< a picture that takes the view's place in the window
};
