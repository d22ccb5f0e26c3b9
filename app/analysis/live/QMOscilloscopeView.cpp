#include "app/analysis/live/QMOscilloscopeView.h"

#include "app/analysis/live/QMRealTimeCapture.h"
#include "framework/editor/QMVelmoraController.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

/// The period of a wave with 20 Hz, in frames.
static constexpr int LongestWave = 2205;

void QMOscilloscopeView::setSettings(const QVariantMap &settings) {
    const int channels = settings["stereo"].toBool() ? 2 : 1;
    const double span = settings["hscale"].toDouble();
    if (channels != _channels || span != _span)
        _samples.clear();
    _channels = channels;
    _span = span;
    _gain = settings["vscale"].toDouble();
    arrange();
}

/// Returns the beginning of a wave: where it rises through zero before its highest point. Other zero
/// crossings would make the picture jump, since there may be several in each period. The result lies between
/// two samples, which may be far apart in the picture.
static double beginOfWave(const std::vector<float> &samples) {
    const auto from = samples.begin() + LongestWave, to = from + LongestWave;
    auto above = std::max_element(from, to);
    while (above > samples.begin() + 1 && !(above[-1] <= 0 && above[0] > 0))
        --above;
    const double before = above[-1], after = above[0];
    if (!(before <= 0 && after > 0))
        return LongestWave;
    return double(above - samples.begin()) - 1 + before / (before - after);
}

/// Shows the latest sound that fills the whole picture.
void QMOscilloscopeView::advance(const QMRealTimeCapture &capture) {
    using Channel = QMRealTimeCapture::Channel;
    const auto frames = int64_t(_span / 1000 * QMRealTimeCapture::Rate) + 2;
    const int64_t from = capture.position() - frames - 2 * LongestWave;
    std::vector<float> searched(2 * LongestWave);
    capture.getSound(from, searched, _channels == 1 ? Channel::Both : Channel::Left);
    const double begin = beginOfWave(searched);
    _before = begin - std::floor(begin);
    _samples.assign(size_t(_channels), std::vector<float>(size_t(frames)));
    for (int channel = 0; channel < _channels; ++channel)
        capture.getSound(from + int64_t(begin), _samples[size_t(channel)],
                         _channels == 1 ? Channel::Both : Channel(channel));
    updatePlot({{}, plot().size()});
}

std::vector<LiveView::Line> QMOscilloscopeView::columns() const {
    constexpr int Parts = 10;
    std::vector<Line> lines;
    for (int i = 0; i <= Parts; ++i)
        lines.push_back({double(i) / Parts, i % 2 ? QString() : tr("%1 ms").arg(i * _span / Parts)});
    return lines;
}

void QMOscilloscopeView::paintGround(QPainter &painter) const { shadeLanes(painter, _channels); }

/// Returns the lines of the waveform. If many samples share a column, they are its highest and lowest value.
QList<QLineF> QMOscilloscopeView::trace(const std::vector<float> &samples, double top, double height) const {
    const double step = plot().width() / (_span / 1000 * QMRealTimeCapture::Rate);
    const auto pointOf = [&](size_t i) {
        const double level = std::clamp(double(samples[i]) * _gain, -1.0, 1.0);
        return QPointF((double(i) - _before) * step, top + (1 - level) * height / 2);
    };
    const auto together = size_t(std::max(1.0, 2 / step));
    QList<QLineF> lines;
    QPointF last = pointOf(0);
    const auto lineTo = [&](size_t i) {
        const QPointF next = pointOf(i);
        lines.emplaceBack(last, next);
        last = next;
    };
    for (size_t i = 1; i < samples.size(); i += together) {
        const auto from = samples.begin() + ptrdiff_t(i);
        const auto to = samples.begin() + ptrdiff_t(std::min(i + together, samples.size()));
        const auto [low, high] = std::minmax_element(from, to);
        const auto first = size_t(std::min(low, high) - samples.begin());
        const auto second = size_t(std::max(low, high) - samples.begin());
        lineTo(first);
        if (second != first)
            lineTo(second);
    }
    return lines;
}

void QMOscilloscopeView::paintPlot(QPainter &painter, const QRect &) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QMVelmoraController::colorForKey("QMWaveformColor"), 1.45 * scale()));
    const double lane = double(plot().height()) / _channels;
    for (size_t i = 0; i < _samples.size(); ++i)
        painter.drawLines(trace(_samples[i], double(i) * lane, lane));
}
