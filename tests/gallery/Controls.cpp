/*
 * Puts the shared controls into one column of a window: five level meters, two sliders, a row of
 * buttons, a separator, a busy row and a resize view. The helpers return widgets and a layout
 * without a parent. controls() hands them to the column, whose window then owns them and deletes
 * itself on closing.
 */
#include "tests/gallery/Controls.h"

#include "framework/controls/QMDisplaySlider.h"
#include "framework/controls/QMPopUpButton.h"
#include "framework/controls/QMRedButton.h"
#include "framework/controls/QMResizeView.h"
#include "framework/controls/QMSeparatorView.h"
#include "framework/controls/QMSoundLevelIndicator.h"
#include "framework/controls/QMTrashIcon.h"
#include "framework/controls/ShadedText.h"
#include "platform/desktop/Appearance.h"

#include <QBoxLayout>
#include <QCoreApplication>
#include <QMenu>
#include <QPainter>
#include <cmath>

namespace {

class BusyRow : public QWidget {
public:
    // Without a layout a plain QWidget has no size hint, and the column would leave it no height
    // of its own.
    QSize sizeHint() const override { return {300, 50}; }

protected:
    void paintEvent(QPaintEvent *) override {
        QPainter painter(this);
        painter.fillRect(rect(), palette().base());
        // The plain text comes first, as the shaded one is drawn over the same rectangle.
        painter.drawText(rect(), Qt::AlignCenter, "Every Monday at 12:00");
        drawShadedText(painter, rect(), QCoreApplication::translate("Gallery", "Recording in progress"), 20);
    }
};

QWidget *meter(double peak, double level) {
    auto *meter = new QMSoundLevelIndicator;
    // The higher value goes in first, so the meter sees a fall, as from 14 to 9. Equal values such
    // as 20 and 20 give none.
    meter->setValue(peak);
    meter->setValue(level);
    return meter;
}

QWidget *slider(bool showsBelow) {
    auto *slider = new QMDisplaySlider;
    slider->setAccessibleName("Volume");
    slider->setProperty("divisor", 100);
    slider->setProperty("showsBelow", showsBelow);
    slider->setRange(0, 100);
    // A volume of 0.5 reads -6.0 dB, as 20 * log10(0.5) is -6.02. 1 reads 0.0 dB, and 0 has no
    // finite value.
    slider->setDisplay(
        [](double volume) { return QString("%1 dB").arg(20 * std::log10(volume), 0, 'f', 1); });
    slider->setValue(showsBelow ? 99 : 50);
    // Queued, so the step comes once the event loop runs, after controls() has shown the window,
    // and is dropped if the slider is gone by then. From 99 a step of 1 reaches 100, the end of
    // the range.
    QMetaObject::invokeMethod(
        slider, [slider] { slider->triggerAction(QSlider::SliderSingleStepAdd); }, Qt::QueuedConnection);
    return slider;
}

QLayout *buttons() {
    auto *row = new QHBoxLayout;
    auto *clipped = new QMRedButton("0.0 dB");
    clipped->setRed(true);
    row->addWidget(clipped);
    row->addWidget(new QMRedButton("-12.3 dB"));
    auto *record = new QMPopUpButton;
    record->setAccessibleName("Play");
    record->setIcon(platform::tintedIcon(":/icons/play.svg"));
    record->setIconSize({24, 24});
    // setMenu() does not take the menu over, so the button is made its parent.
    record->setMenu(new QMenu(record));
    row->addWidget(record);
    row->addWidget(new QMTrashIcon);
    return row;
}

} // namespace

QWidget *controls() {
    auto *window = new QWidget;
    window->setAttribute(Qt::WA_DeleteOnClose);
    auto *column = new QVBoxLayout(window);
    // The first pair sets the type for the braces after it.
    for (const auto &[peak, level] : {std::pair(0, 0), {3, 2}, {14, 9}, {20, 20}, {25, 24}})
        column->addWidget(meter(peak, level));
    column->addSpacing(20);
    column->addWidget(slider(false));
    column->addWidget(slider(true));
    column->addSpacing(20);
    column->addLayout(buttons());
    auto *separator = new QMSeparatorView;
    separator->setFixedHeight(10);
    column->addWidget(separator);
    column->addWidget(new BusyRow);
    column->addWidget(new QMResizeView(window), 0, Qt::AlignHCenter);
    window->show();
    return window;
}
