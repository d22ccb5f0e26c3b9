#include "app/window/SoundStrip.h"

#include "app/document/QMPlaybackController.h"
#include "app/window/QMScrubberController.h"
#include "app/window/QMScrubberView.h"
#include "app/window/QMSoundWindowController.h"
#include "framework/controls/QMWiderButton.h"
#include "platform/desktop/Refresh.h"
#include "platform/desktop/Strip.h"

#include <QCoreApplication>
#include <QFrame>
#include <QHBoxLayout>
#include <QScreen>
#include <QSlider>

using platform::Strip;

static constexpr int Low = -1000; ///< the priority of items that disappear first
static constexpr int ZoomSteps = 100;

struct SoundStrip {
    Q_DECLARE_TR_FUNCTIONS(SoundStrip)
};

static const platform::Arrangement &arrangement() {
    static const platform::Arrangement arrangement = {
        .items = {"Play", "Record", "Sound", "Infos", "Zoom", "Full"},
        .choice = {{"Play", SoundStrip::tr("Play")},
                   {"Record", SoundStrip::tr("Record")},
                   {"Sound", SoundStrip::tr("Playback Position")},
                   {"Infos", SoundStrip::tr("Information")},
                   {"Zoom", SoundStrip::tr("Zoom")},
                   {"Full", SoundStrip::tr("Full Screen")},
                   {Strip::Space, SoundStrip::tr("Flexible Space")}},
        .key = "QMSoundTouchBar"};
    return arrangement;
}

/// Returns a button for a command, which is disabled while the command can't be done. Its title may change.
static Strip::Item commandButton(QMSoundWindowController &window, const QString &command,
                                 const std::function<QString()> &title, const QColor &colour = {}) {
    QPushButton *button = Strip::dress(new QMWiderButton(title()), colour);
    const auto show = [=, &window] {
        platform::CommandItem item = {.command = command, .inMenu = false};
        button->setEnabled(platform::commandState(item, &window) == platform::CommandState::Enabled);
        button->setText(title());
    };
    QObject::connect(&platform::Refresh::shared(), &platform::Refresh::due, button, show);
    QObject::connect(button, &QPushButton::clicked, &window, [=, &window] { window.perform(command); });
    return {button, Low};
}

/// Opens a slider above the button. On the left, the window shows single frames, and on the right a long
/// stretch of time.
static void openZoom(QMSoundWindowController &window, const QPushButton &button) {
    auto *popover = new QFrame(&window, Qt::Popup);
    popover->setAttribute(Qt::WA_DeleteOnClose);
    popover->setFrameStyle(int(QFrame::StyledPanel) | QFrame::Raised);
    auto *slider = new QSlider(Qt::Horizontal);
    slider->setAccessibleName(SoundStrip::tr("Zoom"));
    slider->setMinimumWidth(300);
    slider->setRange(0, 12 * ZoomSteps);
    slider->setValue(int(std::lround(window.logZoom() * ZoomSteps)));
    QObject::connect(slider, &QSlider::valueChanged, &window,
                     [&window](int value) { window.setLogZoom(double(value) / ZoomSteps); });
    auto *row = new QHBoxLayout(popover);
    row->addWidget(slider);
    popover->adjustSize();
    const QPoint place = button.mapToGlobal(QPoint(0, -popover->height()));
    const int farthest = window.screen()->availableGeometry().right() + 1 - popover->width();
    popover->move(std::min(place.x(), farthest), place.y());
    popover->show();
}

static Strip::Item scrubberItem(QMScrubberController &scrubber) {
    auto *view = new QMScrubberView;
    scrubber.setScrubber(view);
    return {view, Low};
}

static Strip::Item zoomButton(QMSoundWindowController &window) {
    QPushButton *button = Strip::dress(new QMWiderButton(SoundStrip::tr("Zoom")));
    QObject::connect(button, &QPushButton::clicked, &window, [=, &window] { openZoom(window, *button); });
    return {button};
}

void addSoundStrip(QMSoundWindowController &window, QMScrubberController &scrubber) {
    const auto make = [&window, &scrubber](const QString &item) -> Strip::Item {
        if (item == "Play")
            return commandButton(
                window, "togglePause:", [&] { return window.playbackController()->playName(); },
                QColor::fromRgbF(0, 0.55F, 0));
        if (item == "Record")
            return commandButton(
                window, "recordGeneric:", [] { return SoundStrip::tr("Record"); },
                QColor::fromRgbF(0.7F, 0, 0));
        if (item == "Infos")
            return commandButton(window, "getInfos:", [] { return SoundStrip::tr("Information"); });
        if (item == "Full")
            return commandButton(window, "goFullScreen:", [&] {
                return window.isFullScreen() ? SoundStrip::tr("Leave Full Screen")
                                             : SoundStrip::tr("Full Screen");
            });
        if (item == "Sound")
            return scrubberItem(scrubber);
        return item == "Zoom" ? zoomButton(window) : Strip::Item();
    };
    new Strip(&window, arrangement(), make);
}
