#include "framework/controls/QMDisplaySlider.h"

#include "framework/controls/QMValueDisplayer.h"
#include "platform/base/Numbers.h"
#include "platform/desktop/OwnViews.h"

#include <QMouseEvent>
#include <QStyleOptionSlider>
#include <chrono>
#include <cmath>

using namespace std::chrono_literals;

static QString exponential(double value) {
    const double shown = std::exp(value);
    if (shown < 0.3)
        return platform::shownNumber(shown, 2);
    if (shown < 100)
        return platform::shownNumber(shown, 1);
    if (shown < 1000)
        return QString::number(std::lround(shown));
    return platform::shownNumber(shown / 1000, shown < 10000 ? 1 : 0) + 'k';
}

QMDisplaySlider::QMDisplaySlider(QWidget *parent) : QSlider(Qt::Horizontal, parent), _display(exponential) {
    _release.setSingleShot(true);
    connect(&_release, &QTimer::timeout, this, &QMDisplaySlider::releaseDisplayer);
    // The value is also shown when the slider is moved by keys or the wheel.
    connect(this, &QAbstractSlider::actionTriggered, this, [this] {
        showValue();
        if (!_held)
            _release.start(1s);
    });
}

QMDisplaySlider::~QMDisplaySlider() { releaseDisplayer(); }

void QMDisplaySlider::setDisplay(const std::function<QString(double)> &display) {
    _display = display;
    platform::describe(this, text());
}

QString QMDisplaySlider::text() const { return _display(double(value()) / _divisor); }

QRect QMDisplaySlider::part(QStyle::SubControl which) const {
    QStyleOptionSlider option;
    initStyleOption(&option);
    return style()->subControlRect(QStyle::CC_Slider, &option, which, this);
}

/// Returns the value at which the middle of the knob is at x.
int QMDisplaySlider::valueAt(int x) const {
    const QRect groove = part(QStyle::SC_SliderGroove);
    const int knob = part(QStyle::SC_SliderHandle).width();
    return QStyle::sliderValueFromPosition(minimum(), maximum(), x - groove.x() - knob / 2,
                                           groove.width() - knob, invertedAppearance() != isRightToLeft());
}

void QMDisplaySlider::mousePressEvent(QMouseEvent *event) {
    if (event->buttons() == Qt::LeftButton && !part(QStyle::SC_SliderHandle).contains(event->pos()))
        setSliderPosition(valueAt(event->pos().x()));
    QSlider::mousePressEvent(event);
    if (!event->isAccepted())
        return;
    _held = true;
    _release.stop();
    showValue();
}

void QMDisplaySlider::mouseReleaseEvent(QMouseEvent *event) {
    QSlider::mouseReleaseEvent(event);
    if (!event->buttons()) // another button may have been pressed meanwhile
        _release.start(50ms);
}

void QMDisplaySlider::hideEvent(QHideEvent *event) {
    QSlider::hideEvent(event);
    releaseDisplayer();
}

void QMDisplaySlider::changeEvent(QEvent *event) {
    QSlider::changeEvent(event);
    if (!isEnabled()) // a disabled slider isn't told when the button is released
        releaseDisplayer();
}

void QMDisplaySlider::sliderChange(SliderChange change) {
    QSlider::sliderChange(change);
    if (change != SliderValueChange)
        return;
    platform::describe(this, text());
    if (_displayer)
        showValue();
}

void QMDisplaySlider::showValue() {
    if (!_displayer)
        _displayer = new QMValueDisplayer(window());
    const QRect knob = part(QStyle::SC_SliderHandle);
    const int distance = _displayer->sizeHint().height() / 2 + 2;
    const int y = _showsBelow ? knob.bottom() + distance : knob.top() - distance;
    _displayer->setValue(text());
    _displayer->setLocation(mapTo(window(), QPoint(knob.center().x(), y)));
}

void QMDisplaySlider::releaseDisplayer() {
    _held = false;
    if (_displayer)
        _displayer->release();
    _displayer = nullptr;
}

#include "moc_QMDisplaySlider.cpp"
