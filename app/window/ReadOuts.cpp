#include "app/window/ReadOuts.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/window/SelectionField.h"
#include "framework/controls/QMDisplaySlider.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "framework/controls/QMTapController.h"
#include "platform/base/Numbers.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/NumberField.h"
#include "platform/system/UserDefaults.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QSignalBlocker>
#include <QToolButton>
#include <algorithm>
#include <cmath>
#include <functional>

static constexpr int SpeedSteps = 4; // per octave
static constexpr int VolumeSteps = 100;

/// Shows a line of text, or a shorter one if there isn't enough room. The shortest has only the sound's
/// length.
class ReadOuts::Summary : public QLabel {
public:
    /// Sets the complete line, followed by shorter ones.
    void setLines(const QStringList &lines) {
        _lines = lines;
        setText(lines.first());
        setToolTip(lines.first());
    }

private:
    void paintEvent(QPaintEvent *) override {
        const auto fits = [this](const QString &line) {
            return fontMetrics().horizontalAdvance(line) <= width();
        };
        const auto line = std::ranges::find_if(_lines, fits);
        if (line != _lines.end())
            QPainter(this).drawText(rect(), Qt::AlignCenter, *line);
    }

    QStringList _lines;
};

/// The values of a slider, and of the button beside it, which resets the slider to normal.
struct ReadOuts::Range {
    QString title, icon, toNormal;
    int lowest, normal, highest;
    std::function<QString(double)> text;
    std::function<void(int)> set;
};

static QToolButton *smallButton(const QString &toolTip) {
    auto *button = new QToolButton;
    button->setToolTip(toolTip);
    button->setAccessibleName(toolTip);
    button->setAutoRaise(true);
    return button;
}

ReadOuts::ReadOuts(QMSoundDocument &document) :
    _document(document), _summary(new Summary), _beats(new platform::DecimalNumberField) {
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(10, 4, 10, 4);
    for (const auto part : {SelectionField::Start, SelectionField::End, SelectionField::Length})
        row->addWidget(new SelectionField(document, part));
    _summary->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    row->addWidget(_summary, 1);
    addTempo();
    addSpeed();
    addVolume();

    connect(&document, &QMSoundDocument::changed, this, &ReadOuts::showDocument);
    for (const char *key : {"QMDisplayFormat", "QMDisplayUnit"})
        platform::UserDefaults::standard().observe(this, key, &ReadOuts::unitChanged);
    const QMPlaybackController *playback = &document.playback().controller();
    connect(playback, &QMPlaybackController::playerSpeedChanged, this, &ReadOuts::showPlayback);
    connect(playback, &QMPlaybackController::playerVolumeChanged, this, &ReadOuts::showPlayback);
    showDocument();
    showPlayback();
}

void ReadOuts::addTempo() {
    _beats->setAccessibleName(tr("Tempo"));
    _beats->setToolTip(tr("Tempo"));
    _beats->setRange(10, 500);
    _beats->setDecimals(1);
    _beats->setSuffix(tr(" BPM"));
    _beats->setKeyboardTracking(false);
    connect(_beats, &QDoubleSpinBox::valueChanged, this,
            [this](double beats) { _document.setBeats(float(beats)); });
    layout()->addWidget(_beats);

    QToolButton *tap = smallButton(tr("Tap the tempo"));
    tap->setText(tr("Tap"));
    tapOn(tap, [this](double tempo) { _beats->setValue(tempo); });
    layout()->addWidget(tap);
}

void ReadOuts::addSpeed() {
    const auto text = [](double steps) {
        return tr("%1 %").arg(std::lround(100 * std::exp2(steps / SpeedSteps)));
    };
    const auto set = [this](int steps) {
        _document.playback().controller().setPlayerSpeed(float(steps) / SpeedSteps);
    };
    _speed = addSlider({tr("Speed"), "speed", tr("Normal speed"), -SpeedSteps, 0, SpeedSteps, text, set});
}

/// Adds the volume slider. Its position is the square root of the factor, which matches better how loud the
/// sound seems.
void ReadOuts::addVolume() {
    const auto text = [](double steps) {
        return steps > 0 ? tr("%1 dB").arg(platform::shownNumber(40 * std::log10(steps / VolumeSteps), 1))
                         : tr("Silent");
    };
    const auto set = [this](int steps) {
        _document.playback().controller().setPlayerVolume(std::pow(float(steps) / VolumeSteps, 2.0f));
    };
    _volume = addSlider({tr("Volume"), "volume", tr("Full volume"), 0, VolumeSteps, VolumeSteps, text, set});
}

QMDisplaySlider *ReadOuts::addSlider(const Range &range) {
    QToolButton *button = smallButton(range.toNormal);
    button->setIcon(platform::tintedIcon(":/icons/" + range.icon + ".svg"));
    connect(button, &QToolButton::clicked, this, [range] { range.set(range.normal); });
    layout()->addWidget(button);

    auto *slider = new QMDisplaySlider;
    slider->setRange(range.lowest, range.highest);
    slider->setMinimumWidth(50);
    slider->setMaximumWidth(90);
    slider->setAccessibleName(range.title);
    slider->setToolTip(range.title);
    slider->setFocusPolicy(Qt::TabFocus); // a click leaves the focus on the waveform
    slider->setDisplay(range.text);
    connect(slider, &QSlider::valueChanged, this, range.set);
    layout()->addWidget(slider);
    return slider;
}

void ReadOuts::showDocument() {
    const QString length =
        QMSoundUnitManager::stringForLength(_document.length(), _document.rate(), double(_document.beats()));
    const QString duration = tr("Duration %1").arg(length);
    _summary->setLines({duration + " \u00b7 " + _document.qualityText(), duration, length});
    const QSignalBlocker ownChange(_beats);
    const auto beats = double(_document.beats());
    // Otherwise, this would replace a number that is being typed.
    if (std::abs(beats - _beats->value()) > 0.05)
        _beats->setValue(beats);
}

void ReadOuts::showPlayback() {
    const QMPlaybackController &playback = _document.playback().controller();
    const QSignalBlocker ownSpeed(_speed), ownVolume(_volume);
    _speed->setValue(int(std::lround(playback.playerSpeed() * SpeedSteps)));
    _volume->setValue(int(std::lround(std::sqrt(playback.playerVolume()) * VolumeSteps)));
}

#include "moc_ReadOuts.cpp"
