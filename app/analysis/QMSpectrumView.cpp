#include "app/analysis/QMSpectrumView.h"

#include "app/analysis/AnalysisTexts.h"
#include "app/analysis/Notes.h"
#include "app/analysis/QMFrequencyScaleView.h"
#include "app/display/Looks.h"
#include "app/display/QMGenericScaleView.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/base/Numbers.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/FocusFrame.h"
#include "platform/system/UserDefaults.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

using platform::UserDefaults;

static double decibels(double amplitude) { return 20 * std::log10(amplitude); }

QMSpectrumView::QMSpectrumView(const Spectrum &spectrum, QMFrequencyScaleView &frequencies,
                               QMGenericScaleView &levels) :
    _spectrum(spectrum), _frequencies(frequencies), _levels(levels) {
    for (int64_t bin = 0; bin < int64_t(spectrum.bins.size()); ++bin)
        _amplitudes.push_back(float(spectrum.amplitude(bin)));
    frequencies.setBinWidth(spectrum.binWidth());

    setAccessibleName(tr("Spectrum"));
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setCursor(Qt::CrossCursor);
    setMinimumSize(100, 60);
    followColours(this, {"QMSpectrumViewColor", "QMBackgroundColor", "QMPlaybackColor"});
    for (const char *key : {"QMSpectrumLogScale", "QMSpectrumVertScale", "QMSpectrumGain",
                            "QMSpectrumShowPeaks", "QMNumberHarmonics"})
        UserDefaults::standard().observe(this, key, &QMSpectrumView::followSettings);
    followSettings();
}

void QMSpectrumView::followSettings(const platform::Notice &) {
    const UserDefaults &defaults = UserDefaults::standard();
    _isLogarithmic = defaults.boolean("QMSpectrumLogScale");
    _snaps = defaults.boolean("QMSpectrumShowPeaks");
    const double highest = double(*std::max_element(_amplitudes.begin() + 1, _amplitudes.end()));
    _highest =
        (highest > 0 ? 1.05 * highest : 1) / std::clamp(defaults.number("QMSpectrumGain"), 1.0, 1024.0);
    _lowest = -25 * (std::clamp(defaults.number("QMSpectrumVertScale"), 0.4, 4.4) + 2);
    _levels.setMin(_isLogarithmic ? _lowest : 0);
    _levels.setMax(_isLogarithmic ? 0 : _highest);
    _levels.setLabel([isLogarithmic = _isLogarithmic](double value, double) {
        return isLogarithmic ? tr("%1 dB").arg(std::lround(value))
                             : platform::numberLocale().toString(value, 'g', 3);
    });
    update();
}

// The pointer

int64_t QMSpectrumView::binAt(double x) const { return std::llround(screenToPos(x)); }

Tone QMSpectrumView::toneAt(int64_t bin) const {
    return _spectrum.toneAt(bin, std::max<int64_t>(1, int64_t(zoomLevel() * 1.5)), _snaps);
}

static QString textOf(const Tone &tone, double binWidth) {
    return QMSpectrumView::tr("%1 Hz / %2 dB")
        .arg(frequencyText(tone.frequency, binWidth), fixedText(decibels(tone.amplitude), 1));
}

QString QMSpectrumView::readOutAt(double frequency) const {
    return textOf(toneAt(std::llround(frequency / _spectrum.binWidth())), _spectrum.binWidth());
}

void QMSpectrumView::point(std::optional<double> x) {
    _pointer = x;
    update();
    if (!x)
        return Q_EMIT pointed("--", "--");
    const Tone tone = toneAt(binAt(*x));
    const double note = nearestNoteFrequency(tone.frequency);
    Q_EMIT pointed(
        textOf(tone, _spectrum.binWidth()),
        note > 0 ? tr("%1 (%2 Hz)").arg(noteForFrequency(tone.frequency)).arg(platform::shownNumber(note, 1))
                 : "--");
}

/// Moves the place that is read out by a column, or by a bin if that is wider. The first key shows the
/// middle.
void QMSpectrumView::keyPressEvent(QKeyEvent *event) {
    const int direction = event->key() == Qt::Key_Right ? 1 : event->key() == Qt::Key_Left ? -1 : 0;
    if (direction == 0 || event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier))
        return QMScrollableView::keyPressEvent(event);
    const double step = std::max(1.0, 1 / zoomLevel()) * (event->modifiers() & Qt::ShiftModifier ? 10 : 1);
    const double wanted = _pointer ? *_pointer + direction * step : width() / 2.0;
    const double shown = std::clamp(wanted, 0.0, width() - 1.0);
    if (shown != wanted)
        Q_EMIT scrollWanted(shown - wanted);
    point(shown);
}

void QMSpectrumView::mouseMoveEvent(QMouseEvent *event) { point(event->position().x()); }
void QMSpectrumView::leaveEvent(QEvent *) { point({}); }
void QMSpectrumView::resizeEvent(QResizeEvent *) { Q_EMIT resized(width()); }

void QMSpectrumView::viewChanged() {
    if (_pointer)
        point(_pointer);
    update();
}

// Drawing

double QMSpectrumView::heightOf(double amplitude) const {
    const double part =
        _isLogarithmic ? 1 - decibels(std::max(1e-30, amplitude)) / _lowest : amplitude / _highest;
    return std::clamp(part, 0.0, 1.0) * height();
}

void QMSpectrumView::paintGrid(QPainter &painter) const {
    const QColor line = faintText(*this, 0.14f);
    for (const double value : _levels.labelled())
        painter.fillRect(QRectF(0, _levels.placeOf(value), width(), 1), line);
    const double spacing = _frequencies.spacing();
    for (double position = std::ceil(screenToPos(0) / spacing) * spacing; position < screenToPos(width());
         position += spacing)
        painter.fillRect(QRectF(columnAt(position), 0, 1, height()), line);
}

/// Draws the bars, each of which reaches half way to its neighbours. On paper, they are a single shape, since
/// there would be fine lines between them otherwise.
void QMSpectrumView::paintBars(QPainter &painter) const {
    const double pixel = 1 / (_isPrinting ? 8 : devicePixelRatioF());
    const QColor colour = QMVelmoraController::colorForKey("QMSpectrumViewColor");
    QPolygonF shape;
    const auto last = int64_t(_amplitudes.size()) - 1;
    for (double x = 0; x < width() && binAt(x) <= last; x += pixel) {
        const int64_t first = std::max<int64_t>(binAt(x), 0);
        const int64_t end = std::min(std::max(binAt(x + pixel), first + 1), last + 1);
        const float highest = *std::max_element(&_amplitudes[size_t(first)], _amplitudes.data() + end);
        const double top = std::round((height() - heightOf(double(highest))) / pixel) * pixel;
        if (_isPrinting)
            shape << QPointF(x, top) << QPointF(x + pixel, top);
        else
            painter.fillRect(QRectF(x, top, pixel, height() - top), colour);
    }
    if (shape.isEmpty())
        return;
    shape << QPointF(shape.last().x(), height()) << QPointF(shape.first().x(), height());
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawPolygon(shape);
}

void QMSpectrumView::paintHarmonics(QPainter &painter) const {
    const double bin = toneAt(binAt(*_pointer)).frequency / _spectrum.binWidth();
    const int64_t wanted = UserDefaults::standard().integer("QMNumberHarmonics");
    const QColor colour = platform::Appearance::shared().isDark()
                              ? QMVelmoraController::colorForKey("QMPlaybackColor")
                              : QColor::fromRgbF(0, 0.6f, 0.1f);
    for (int64_t i = 1; i <= (wanted > 0 ? wanted : 5); ++i)
        painter.fillRect(QRectF(columnAt(double(i) * bin), 0, 1, height()), colour);
}

void QMSpectrumView::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.fillRect(rect(),
                     _isPrinting ? QColor(Qt::white) : QMVelmoraController::colorForKey("QMBackgroundColor"));
    paintGrid(painter);
    paintBars(painter);
    if (_pointer)
        paintHarmonics(painter);
    platform::paintFocusFrame(painter, *this, rect());
}

#include "moc_QMSpectrumView.cpp"
