#include "app/recording/InputLevels.h"

#include "framework/controls/LevelPeak.h"
#include "framework/controls/QMDisplaySlider.h"
#include "framework/controls/QMRedButton.h"
#include "framework/controls/QMSoundLevelIndicator.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Numbers.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/OwnViews.h"
#include "platform/system/UserDefaults.h"

#include <QGridLayout>
#include <QLabel>
#include <QPainter>
#include <QSignalBlocker>
#include <QToolButton>
#include <cmath>

using namespace std::chrono_literals;

static constexpr int MeterHeight = 20, VolumeWidth = 90, VolumeSteps = 100;

namespace {

/// The scale between two meters, in decibels.
class LevelScale : public QWidget {
public:
    LevelScale() {
        QFont small = font();
        small.setPointSizeF(small.pointSizeF() * 0.8);
        setFont(small);
        setFixedHeight(fontMetrics().height());
    }

protected:
    void paintEvent(QPaintEvent *) override {
        QPainter painter(this);
        painter.setPen(palette().color(QPalette::PlaceholderText));
        int free = width();
        // A narrow scale leaves out the quiet ones.
        for (const int decibels : {0, -3, -6, -12, -18, -24, -40}) {
            const QString text = QString::number(decibels);
            const int length = fontMetrics().horizontalAdvance(text);
            const double place = std::pow(10, decibels / 40.0) * width();
            const int left = std::min(int(place - length / 2.0), width() - length);
            if (left < 0 || left + length > free)
                continue;
            painter.drawText(left, fontMetrics().ascent(), text);
            free = left - length / 2;
        }
    }
};

} // namespace

InputLevels::InputLevels(QWidget *parent) :
    QWidget(parent), _sides{makeSide(0), makeSide(1)}, _lock(new QToolButton) {
    _lock->setCheckable(true);
    _lock->setAutoRaise(true);
    _lock->setToolTip(tr("Both volumes move together"));
    _lock->setAccessibleName(_lock->toolTip());
    connect(_lock, &QToolButton::clicked, this, [this](bool locked) {
        platform::UserDefaults::standard().setValue("QMInputVolumesLocked", locked);
        _source->setVolumesLocked(locked);
        showVolumes();
    });

    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setVerticalSpacing(2);
    grid->setColumnStretch(1, 1);
    const QString names[] = {tr("L", "left"), tr("R", "right")};
    for (int side = 0; side < 2; side++) {
        grid->addWidget(new QLabel(names[side]), 2 * side, 0);
        grid->addWidget(_sides[size_t(side)].meter, 2 * side, 1);
        grid->addWidget(_sides[size_t(side)].peakButton, 2 * side, 2);
        grid->addWidget(_sides[size_t(side)].volume, 2 * side, 3);
    }
    grid->addWidget(new LevelScale, 1, 1);
    grid->addWidget(_lock, 0, 4, 3, 1);

    connect(&_timer, &QTimer::timeout, this, &InputLevels::showLevels);
    showVolumes();
}

InputLevels::Side InputLevels::makeSide(int side) {
    const QString name = side == 0 ? tr("left") : tr("right");
    const Side made = {new QMSoundLevelIndicator, new QMRedButton, new QMDisplaySlider};
    made.meter->setFixedHeight(MeterHeight);
    made.meter->setAccessibleName(tr("Level, %1").arg(name));

    made.peakButton->setText(textForLevel(0));
    made.peakButton->setFixedWidth(made.peakButton->fontMetrics().horizontalAdvance("-99.9 dB ") + 12);
    made.peakButton->setToolTip(tr("The highest level. Click to measure it anew."));
    made.peakButton->setAccessibleName(tr("Highest level, %1").arg(name));
    connect(made.peakButton, &QPushButton::clicked, this, [this, side] { resetPeak(side); });

    made.volume->setFixedWidth(VolumeWidth);
    made.volume->setRange(0, VolumeSteps);
    made.volume->setProperty("divisor", VolumeSteps);
    made.volume->setProperty("showsBelow", side == 1);
    made.volume->setAccessibleName(tr("Input volume, %1").arg(name));
    made.volume->setDisplay([](double volume) {
        return tr("%1 dB").arg(platform::shownNumber(QMRecorderSource::decibelsOf(float(volume)), 1));
    });
    connect(made.volume, &QSlider::valueChanged, this, [this, side](int value) {
        QMErrorPresenter::presentFailure(_source->setVolume(side, float(value) / VolumeSteps));
        showVolumes();
    });
    return made;
}

void InputLevels::setSource(const std::shared_ptr<QMRecorderSource> &source) {
    if (source == _source)
        return;
    platform::Notifications::ignore(this, QMRecorderSource::Changed, _source);
    _source = source;
    if (source)
        platform::Notifications::observe(this, QMRecorderSource::Changed, source, &InputLevels::follow);
    for (Side &side : _sides)
        showPeak(side, 0);
    showVolumes();
}

QString InputLevels::textForLevel(double level) {
    if (level < 1e-10)
        return "--";
    const double decibels = 40 * std::log10(level / LevelPeak::FullScale);
    return tr("%1 dB").arg(decibels > -10 ? platform::shownNumber(decibels, 1)
                                          : QString::number(-int(0.5 - decibels)));
}

void InputLevels::showEvent(QShowEvent *) { _timer.start(35ms); }

void InputLevels::hideEvent(QHideEvent *) { _timer.stop(); }

void InputLevels::showLevels() {
    for (int i = 0; i < 2; i++) {
        Side &side = _sides[size_t(i)];
        const float level = _source ? _source->level(i) : 0;
        const bool isClipped = _source && _source->isClipped(i);
        side.meter->setValue(level);
        side.peakButton->setRed(isClipped);
        showPeak(side, isClipped ? float(LevelPeak::FullScale) : std::max(side.peak, level));
    }
}

void InputLevels::showPeak(Side &side, float peak) {
    if (side.peak == peak)
        return;
    side.peak = peak;
    side.peakButton->setText(textForLevel(peak));
    if (peak < float(LevelPeak::FullScale)) // or the button says that the sound was clipped
        platform::describe(side.peakButton, side.peakButton->text());
}

void InputLevels::resetPeak(int side) {
    if (_source)
        _source->resetClipped(side);
    showPeak(_sides[size_t(side)], 0);
}

void InputLevels::showVolumes() {
    const bool canSetAny = _source && (_source->canSetVolume(0) || _source->canSetVolume(1));
    for (int i = 0; i < 2; i++) {
        QMDisplaySlider *slider = _sides[size_t(i)].volume;
        slider->setVisible(canSetAny);
        slider->setEnabled(canSetAny && _source->canSetVolume(i));
        const QSignalBlocker blocker(slider);
        if (canSetAny && !slider->isSliderDown())
            slider->setValue(int(std::lround(_source->volume(i) * VolumeSteps)));
    }
    _lock->setVisible(canSetAny);
    if (!canSetAny)
        return;
    const bool isLocked = _source->volumesLocked();
    _lock->setChecked(isLocked);
    _lock->setIcon(platform::tintedIcon(isLocked ? ":/icons/lock.svg" : ":/icons/lock-open.svg"));
}

#include "moc_InputLevels.cpp"
