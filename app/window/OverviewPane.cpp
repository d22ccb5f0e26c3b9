#include "app/window/OverviewPane.h"

#include "app/window/QMMoverView.h"
#include "app/window/QMWholeSoundView.h"

#include <QResizeEvent>
#include <QStyle>
#include <QVBoxLayout>

static constexpr int UsualHeight = 84;
static constexpr int Milliseconds = 150;

OverviewPane::OverviewPane(QWidget *parent) :
    QWidget(parent), _overview(new QMWholeSoundView), _handle(new QMMoverView(_overview)) {
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    // While there isn't room for both, the overview slides out at the top.
    column->setSizeConstraint(QLayout::SetNoConstraint);
    column->addWidget(_overview, 0, Qt::AlignBottom);
    column->addWidget(_handle);
    _overview->setFixedHeight(UsualHeight);
    setFixedHeight(fullHeight());

    connect(_handle, &QMMoverView::resizeTo, this, &OverviewPane::resizeOverview);
    connect(&_sliding, &QVariantAnimation::valueChanged, this,
            [this](const QVariant &height) { takeHeight(height.toInt()); });
}

int OverviewPane::fullHeight() const { return _overview->height() + _handle->sizeHint().height(); }

/// Changes the height at the expense of the tracks, instead of resizing the window.
void OverviewPane::resizeOverview(int height) {
    _overview->setFixedHeight(height);
    setFixedHeight(fullHeight());
}

void OverviewPane::setShown(bool shown, bool animated) {
    if (shown == _shown)
        return;
    _shown = shown;
    _overview->setPaused(!shown);
    _sliding.stop();
    const int end = shown ? fullHeight() : 0;
    if (!animated || !isVisible() || style()->styleHint(QStyle::SH_Widget_Animation_Duration) == 0) {
        takeHeight(end);
        return;
    }
    _sliding.setDuration(Milliseconds);
    _sliding.setStartValue(height());
    _sliding.setEndValue(end);
    _sliding.start();
}

void OverviewPane::takeHeight(int height) {
    const int more = height - this->height();
    setFixedHeight(height);
    QWidget *window = this->window();
    if (window->isVisible() && !window->isMaximized() && !window->isFullScreen())
        window->resize(window->width(), window->height() + more);
}

#include "moc_OverviewPane.cpp"
