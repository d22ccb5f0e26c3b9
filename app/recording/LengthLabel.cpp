#include "app/recording/LengthLabel.h"

#include "app/display/Looks.h"
#include "app/recording/QMSoundRecorder.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "platform/desktop/Appearance.h"
#include "platform/system/UserDefaults.h"

#include <QPainter>
#include <cmath>

using namespace std::chrono_literals;

static constexpr int Height = 28; ///< the height of the figures, in pixels

LengthLabel::LengthLabel(QWidget *parent) : QWidget(parent) {
    QFont large = font();
    large.setPixelSize(Height);
    large.setWeight(QFont::DemiBold);
    setFont(large);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    connect(&_timer, &QTimer::timeout, this, &LengthLabel::showLength);
}

void LengthLabel::follow(QMSoundRecorder *recorder) {
    _recorder = recorder;
    connect(recorder, &QMSoundRecorder::changed, this, [this] {
        showLength();
        update();
    });
    showLength();
}

void LengthLabel::showEvent(QShowEvent *) { _timer.start(21ms); }

void LengthLabel::hideEvent(QHideEvent *) { _timer.stop(); }

void LengthLabel::showLength() {
    if (!_recorder)
        return;
    const double tempo = platform::UserDefaults::standard().number("QMDefaultRythm");
    const double rate = _recorder->take() ? _recorder->take()->quality().rate() : 44100;
    const QString text = QMSoundUnitManager::stringForLength(_recorder->currentLength(), rate, tempo);
    if (text == _text && colour() == _colour)
        return;
    _text = text;
    _colour = colour();
    setAccessibleName(text);
    update();
}

QSize LengthLabel::sizeHint() const {
    return {int(std::ceil(drawEvenly(nullptr, font(), {}, _text))), fontMetrics().height()};
}

QColor LengthLabel::colour() const {
    if (!_recorder || !_recorder->isRecording() || _recorder->isStuck())
        return palette().color(QPalette::PlaceholderText);
    if (_recorder->isPaused())
        return palette().color(QPalette::WindowText);
    return platform::Appearance::shared().isDark() ? QColor::fromRgbF(1, 0.45f, 0.4f)
                                                   : QColor::fromRgbF(0.7f, 0, 0);
}

void LengthLabel::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setPen(colour());
    drawEvenly(painter, rect(), Qt::AlignHCenter, _text);
}

#include "moc_LengthLabel.cpp"
