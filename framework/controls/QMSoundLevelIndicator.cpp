#include "framework/controls/QMSoundLevelIndicator.h"

#include "platform/system/Machine.h"

#include <QPainter>
#include <algorithm>
#include <chrono>
#include <cmath>
#include <tuple>

static constexpr double NoPeak = 0.0001;

QMSoundLevelIndicator::QMSoundLevelIndicator(QWidget *parent) : QWidget(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setAccessibleName(tr("Level"));
    _peakEnd.setSingleShot(true);
    connect(&_peakEnd, &QTimer::timeout, this, &QMSoundLevelIndicator::resetPeak);
}

int QMSoundLevelIndicator::litPixels() const {
    return int(std::lround(_value / LevelPeak::FullScale * width() * devicePixelRatioF()));
}

int QMSoundLevelIndicator::peakDecibels() const {
    return _peak.held() > NoPeak ? -int(-40 * std::log10(_peak.held() / LevelPeak::FullScale) + 0.5) : 1;
}

/// This is called some thirty times a second, and most values look like the previous one.
void QMSoundLevelIndicator::setValue(double value) {
    const auto look = [this] { return std::tuple(litPixels(), peakColumn(), peakDecibels()); };
    const auto before = look();
    _value = std::min(value, LevelPeak::FullScale);
    takePeak();
    if (look() != before)
        update();
}

void QMSoundLevelIndicator::resetPeak() {
    _peak = LevelPeak();
    takePeak();
    update();
}

void QMSoundLevelIndicator::takePeak() {
    if (!_peak.take(_value, platform::microsecondsSinceBoot() / 1e6))
        return;
    if (_peak.held() > NoPeak)
        _peakEnd.start(std::chrono::milliseconds(std::lround(_peak.duration() * 1000)));
    else
        _peakEnd.stop();
}

/// Returns the colour of the bar at a place from 0, its left end, to 1.
static QColor colourAt(double place) {
    const auto mix = [](const QColor &from, const QColor &to, double share) {
        const auto part = [share](float a, float b) { return float(a + (b - a) * share); };
        return QColor::fromRgbF(part(from.redF(), to.redF()), part(from.greenF(), to.greenF()),
                                part(from.blueF(), to.blueF()));
    };
    static const QColor green = QColor::fromRgbF(0.1824f, 0.9039f, 0.0863f);
    return place < 0.8 ? mix(green, Qt::yellow, place / 0.8) : mix(Qt::yellow, Qt::red, (place - 0.8) / 0.2);
}

const QPixmap &QMSoundLevelIndicator::bar() {
    const QSize pixels = (QSizeF(size()) * devicePixelRatioF()).toSize();
    if (_bar.size() == pixels)
        return _bar;
    _bar = QPixmap(pixels);
    QLinearGradient gradient(0, 0, pixels.width(), 0);
    for (const double place : {0.0, 0.8, 1.0})
        gradient.setColorAt(place, colourAt(place));
    QPainter(&_bar).fillRect(_bar.rect(), gradient);
    return _bar;
}

void QMSoundLevelIndicator::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.drawPixmap(rect(), bar());
    const double lit = litPixels() / devicePixelRatioF();
    const QRectF unlit(lit, 0, width() - lit, height());
    painter.fillRect(unlit, QColor::fromRgbF(0, 0, 0, 0.7f));
    if (_peak.held() > NoPeak)
        drawPeak(painter, unlit);
    drawEdges(painter);
}

void QMSoundLevelIndicator::drawPeak(QPainter &painter, const QRectF &unlit) const {
    const double place = _peak.held() / LevelPeak::FullScale;
    const int x = peakColumn();
    painter.fillRect(x - 1, 0, 2, height(), colourAt(place));

    QFont font = this->font();
    font.setBold(true);
    font.setPixelSize(std::max(6, height() * 5 / 8));
    painter.setFont(font);
    const QString text = QString("%1 dB").arg(peakDecibels());
    const int width = painter.fontMetrics().horizontalAdvance(text);
    const bool fits = x + width <= this->width() - 10;
    const auto draw = [&](const QColor &colour, const QRectF &part) {
        painter.setClipRect(part);
        painter.setPen(colour);
        painter.drawText(QRect(fits ? x + 4 : x - 2 - width, 0, width, height()), Qt::AlignVCenter, text);
    };
    draw(colourAt(place), unlit);
    draw(Qt::black, QRectF(0, 0, unlit.x(), height()));
    painter.setClipping(false);
}

void QMSoundLevelIndicator::drawEdges(QPainter &painter) const {
    const auto veil = [](const QColor &colour, float opacity) {
        QColor veil = colour;
        veil.setAlphaF(opacity);
        return veil;
    };
    const int right = width() - 1;
    const int bottom = height() - 1;
    painter.fillRect(0, height() / 2, width(), height(), veil(Qt::black, 0.05f));
    painter.setPen(veil(Qt::black, 0.25f));
    painter.drawRect(0, 0, right, bottom);
    painter.setPen(veil(Qt::white, 0.35f));
    painter.drawPolyline(QPolygon({{1, bottom - 1}, {1, 1}, {right - 1, 1}}));
    painter.setPen(veil(Qt::black, 0.35f));
    painter.drawPolyline(QPolygon({{0, bottom}, {right, bottom}, {right, 0}}));
}

#include "moc_QMSoundLevelIndicator.cpp"
