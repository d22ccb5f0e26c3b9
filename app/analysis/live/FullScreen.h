#pragma once

#include "platform/system/Session.h"

#include <QLabel>
#include <QPointer>

/// Takes a view out of its window and fills the screen with it, until a key is pressed: then the view goes
/// back. Space is left to whoever has made this.
class FullScreen : public QWidget {
    Q_OBJECT
public:
    /// Shows itself, and belongs to itself.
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
    QPointer<QWidget> _view; ///< null: it is back
    QPointer<QLabel> _still; ///< in its place
};
