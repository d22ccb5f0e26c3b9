/*
 * Maps two sliders of 0 to 1000 steps to the logarithmic zoom and waveform height of the window in
 * front, and back. showFront copies the window's values to the sliders whenever the shared refresh
 * is due; setZoom and setMagnification write a moved slider to the window. Each of them looks up
 * the front window afresh, so no pointer to it is kept.
 */
#include "app/window/QMNavigationDelegate.h"

#include "platform/desktop/Refresh.h"

#include <QGridLayout>
#include <QLabel>
#include <QSignalBlocker>
#include <QSlider>
#include <QToolBar>
#include <QToolButton>
#include <cmath>

static constexpr int Steps = 1000; // per slider

// Null if the front window isn't a QMNavigable, so callers have to check.
static QMNavigable *front() { return dynamic_cast<QMNavigable *>(platform::frontWindow()); }

QMNavigationDelegate::QMNavigationDelegate() : QMPaletteDelegate("QMNavigationDelegate") {
    setWindowTitle(tr("Navigator"));
    auto *grid = new QGridLayout(this);
    _zoom = addSlider(grid, 0, tr("Zoom"));
    _magnification = addSlider(grid, 1, tr("Waveform Height"));
    _magnifyText = new QLabel;
    // Room for the largest scale, so that the palette, whose size follows its contents, keeps its
    // width.
    _magnifyText->setMinimumWidth(fontMetrics().horizontalAdvance("\u00d7 64.0"));
    grid->addWidget(_magnifyText, 1, 2);

    auto *buttons = new QToolBar;
    platform::addCommand(buttons, tr("Selection"), "jumpToSelection:");
    platform::addCommand(buttons, tr("Whole Sound"), "jumpToDocument:");
    platform::addCommand(buttons, tr("Play Position"), "jumpToPlaypos:");
    platform::addCommand(buttons, tr("Normal Height"), "resetVerticalZoom:");
    grid->addWidget(buttons, 2, 0, 1, 3);

    for (auto *button : buttons->findChildren<QToolButton *>())
        button->setAutoRaise(false);
    layout()->setSizeConstraint(QLayout::SetFixedSize);

    connect(_zoom, &QSlider::valueChanged, this, &QMNavigationDelegate::setZoom);
    connect(_magnification, &QSlider::valueChanged, this, &QMNavigationDelegate::setMagnification);
    connect(&platform::Refresh::shared(), &platform::Refresh::due, this, &QMNavigationDelegate::showFront);
    awake();
}

QSlider *QMNavigationDelegate::addSlider(QGridLayout *grid, int row, const QString &title) {
    auto *slider = new QSlider(Qt::Horizontal);
    slider->setRange(0, Steps);
    slider->setMinimumWidth(220);
    slider->setFocusPolicy(Qt::TabFocus);
    slider->setAccessibleName(title);
    grid->addWidget(new QLabel(title), row, 0, Qt::AlignRight);
    grid->addWidget(slider, row, 1);
    return slider;
}

/// Shows the zoom of the document in front. Called regularly, because documents don't announce zooming.
void QMNavigationDelegate::showFront() {
    if (!isVisible())
        return;
    const QMNavigable *window = front();
    for (QSlider *slider : {_zoom, _magnification})
        slider->setEnabled(window);
    _magnifyText->setText(window ? "\u00d7 " + window->magnifyText() : QString());
    // A slider that is being dragged leads, so nothing is written to it meanwhile.
    if (!window || _zoom->isSliderDown() || _magnification->isSliderDown())
        return;
    // Without this, setValue would call the setters below, and they would write the rounded steps
    // back to the window.
    const QSignalBlocker quiet(_zoom), quietToo(_magnification);
    const auto [closest, farthest] = window->logZoomRange();
    // The closest zoom is at the right end: in a range from -2 to 8, a zoom of 3 gives 1000 * 5 /
    // 10, which is step 500.
    _zoom->setValue(int(std::lround(Steps * (farthest - window->logZoom()) / (farthest - closest))));
    _magnification->setValue(
        int(std::lround(Steps * window->magnification() / QMNavigable::HighestMagnification)));
}

/// Zooms in when the slider moves to the right.
void QMNavigationDelegate::setZoom(int value) {
    QMNavigable *window = front();
    if (!window)
        return;
    const auto [closest, farthest] = window->logZoomRange();
    window->setLogZoom(farthest - (farthest - closest) * value / Steps);
}

void QMNavigationDelegate::setMagnification(int value) {
    if (QMNavigable *window = front())
        window->setMagnification(QMNavigable::HighestMagnification * value / Steps);
}
