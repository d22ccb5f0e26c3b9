/*
 * Turns the latest block of sound into the levels of logarithmic frequency bands and paints them
 * as bars. advance() analyses the samples that end at the capture's position, sums the powers of
 * the bins in each band and blends the sums into running averages, which paintPlot() reads through
 * level(). setSettings() has to come first, since the averages don't exist before it sets the
 * number of bands.
 */
#include "app/analysis/live/QMRTAView.h"

#include "app/analysis/live/QMRealTimeCapture.h"
#include "app/display/Looks.h"
#include "framework/editor/QMVelmoraController.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

/// The size of blocks. They are long enough to separate thirds of octaves from 77 Hz on.
static constexpr int LogSize = 13;

QMRTAView::QMRTAView() : _spectrum(LogSize, WindowFunction::Hann) {}

void QMRTAView::setSettings(const QVariantMap &settings) {
    // With another number of bands, each average would stand for other frequencies, so they start
    // from zero. Changes of speed or range keep them.
    if (const auto bands = size_t(settings["bands"].toInt()); bands != _energies.size())
        _energies.assign(bands, 0);
    // Each step of speed divides the weight of the past by 4: it is 12.8 at speed 0 and 0.2 at
    // speed 3, where a new block makes up 1 / 1.2 = 83 % of the average.
    _delay = 0.2 * std::pow(4, 3 - settings["speed"].toInt());
    _range = settings["vscale"].toDouble();
    arrange();
}

void QMRTAView::restart() { std::ranges::fill(_energies, 0); }

// The tiny summand keeps the logarithm finite: a silent band has -200 dB.
double QMRTAView::level(int band) const { return 10 * std::log10(_energies[size_t(band)] + 1e-20); }

/// Returns the power in a band. Bins at its ends count in proportion to their part in the band.
double QMRTAView::energyOf(const std::vector<float> &powers, int band) const {
    // Edges are positions among the bins. They run from 2^2 = 4 (21.5 Hz) to 2^12 = 4096 (22050
    // Hz), so with 30 bands the first one takes bin 4 and 4 % of bin 5.
    const auto edge = [&](int number) {
        return std::exp2(LogSize - 1 + 10 * (double(number) / double(_energies.size()) - 1));
    };
    const double low = edge(band), high = edge(band + 1);
    double energy = 0;
    for (auto bin = size_t(low); double(bin) < high; ++bin)
        energy += double(powers[bin]) * (std::min(high, double(bin) + 1) - std::max(low, double(bin)));
    return energy;
}

void QMRTAView::advance(const QMRealTimeCapture &capture) {
    std::vector<float> samples(size_t(_spectrum.size()));
    capture.getSound(capture.position() - _spectrum.size(), samples, QMRealTimeCapture::Both);
    // A sample that is not a number fails these comparisons too. In a running average it would
    // never fade.
    if (!std::ranges::all_of(samples, [](float sample) { return -2 <= sample && sample < 2; }))
        std::ranges::fill(samples, 0.0f); // damaged samples would remain visible for a long time
    constexpr float Spread = 8 / 3.0f;    // the window leaves 3/8 of a tone's power, in several bins
    std::vector<float> powers;
    for (const auto &bin : _spectrum.of(samples.data()))
        powers.push_back(Spread * std::norm(bin));
    // With a delay of 0.8, a band that jumps from 0 to 1 reaches 1 / 1.8 = 0.56 after one block
    // and 0.80 after two.
    for (size_t band = 0; band < _energies.size(); ++band)
        _energies[band] = (_energies[band] * _delay + energyOf(powers, int(band))) / (_delay + 1);
    updatePlot({{}, plot().size()});
}

std::vector<LiveView::Line> QMRTAView::columns() const {
    const QStringList labels = {"20", "80", "350", "1.4k", "5.5k", "22k"};
    std::vector<Line> lines;
    for (int octave = 0; octave <= 10; ++octave)
        lines.push_back({octave / 10.0, octave % 2 ? QString() : labels[octave / 2]});
    return lines;
}

std::vector<LiveView::Line> QMRTAView::rows() const {
    std::vector<Line> lines;
    for (int decibels = 0; decibels <= _range; decibels += 10)
        lines.push_back(
            {1 - decibels / _range, decibels % 20 && _range > 50 ? QString() : tr("%1 dB").arg(-decibels)});
    return lines;
}

/// Draws the bands. Bars can be seen from afar, and the marks on them show the exact level.
void QMRTAView::paintPlot(QPainter &painter, const QRect &) {
    const QColor color = QMVelmoraController::colorForKey("QMInsertionColor");
    const QRgb ground = QMVelmoraController::colorForKey("QMBackgroundColor").rgb();
    // The marks are 4 units wide, so they take at most 4/5 of a band and never touch their
    // neighbours.
    const double band = double(plot().width()) / double(_energies.size()),
                 unit = std::min(band / 5, 8 * scale());
    painter.setPen(QPen(color, scale()));
    painter.setBrush(QColor(over(ground, color, 0.5)));
    for (size_t i = 0; i < _energies.size(); ++i) {
        const double height = 1 + level(int(i)) / _range;
        if (height <= 0)
            continue;
        const QPointF top((double(i) + 0.5) * band, (1 - height) * plot().height());
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.fillRect(QRectF(top.x() - 0.35 * band, top.y(), 0.7 * band, plot().height() - top.y()),
                         QColor(over(ground, color, 0.3)));
        painter.setRenderHint(QPainter::Antialiasing);
        painter.drawEllipse(top, unit, unit);
        painter.drawLine(top - QPointF(2 * unit, 0), top + QPointF(2 * unit, 0));
        painter.drawLine(top - QPointF(0, 2 * unit), top + QPointF(0, 2 * unit));
    }
}
