#include "app/analysis/live/FullScreen.h"

#include <QKeyEvent>
#include <QPropertyAnimation>
#include <QScreen>
#include <QVBoxLayout>

static QLabel *pictureOf(QWidget &view) {
    auto *picture = new QLabel;
    picture->setPixmap(view.grab());
    picture->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    return picture;
}

FullScreen::FullScreen(QWidget *view) :
    QWidget(nullptr, Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint),
    _keepOn(tr("Live analysis")),
    _view(view),
    _still(pictureOf(*view)) {
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(view->window()->windowTitle());
    setWindowIcon(view->window()->windowIcon());
    setCursor(Qt::BlankCursor);
    const QRect screen = view->screen()->geometry();
    delete view->parentWidget()->layout()->replaceWidget(view, _still);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(view);
    setWindowOpacity(0);
    setGeometry(screen);
    showFullScreen();
    activateWindow();
    fade(0, 1);
}

/// Gives the view back, and fades out with its last picture.
void FullScreen::leave() {
    if (!_view)
        return;
    QLabel *last = pictureOf(*_view);
    giveBack();
    layout()->addWidget(last);
    fade(windowOpacity(), 0);
}

void FullScreen::giveBack() {
    if (!_view || !_still)
        return;
    delete _still->parentWidget()->layout()->replaceWidget(_still, _view);
    delete _still;
    _view = nullptr;
}

void FullScreen::fade(double from, double to) {
    constexpr int Length = 500; // ms
    auto *fading = new QPropertyAnimation(this, "windowOpacity", this);
    fading->setDuration(Length);
    fading->setStartValue(from);
    fading->setEndValue(to);
    if (to == 0)
        connect(fading, &QPropertyAnimation::finished, this, &QWidget::close);
    fading->start(QAbstractAnimation::DeleteWhenStopped);
}

void FullScreen::closeEvent(QCloseEvent *) { giveBack(); }

/// Handles all keys, including those of menus.
bool FullScreen::event(QEvent *event) {
    if (event->type() != QEvent::ShortcutOverride)
        return QWidget::event(event);
    event->accept();
    return true;
}

void FullScreen::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Space)
        Q_EMIT spacePressed();
    else
        leave();
}

#include "moc_FullScreen.cpp"
