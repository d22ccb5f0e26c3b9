/*
 * Paints the spectrum of the latest sound, as one curve for the mean of the channels or as two
 * that mirror each other. advance() stores the amplitudes of the bins that are shown, and painting
 * turns them into levels from 0 to 1 with levelOf(), so a new scale applies to stored amplitudes
 * as well. setSettings() must come before advance(), since it creates the analyser.
 */
#include "app/analysis/live/QMRealTimeSpectrumView.h"

#include "app/analysis/live/QMRealTimeCapture.h"
#include "app/display/Looks.h"
#include "framework/dsp/WindowResponse.h"
#include "framework/editor/QMVelmoraController.h"

#include <QPainter>
#include <algorithm>
#include <bit>
#include <cmath>

// The control widens the logarithmic scale from 40 dB at 0 to 90 dB at 1, and magnifies the linear
// one from 1 to 4 times.
double spectrumRange(double control) { return control * 50 + 40; }
double spectrumGain(double control) { return std::pow(4, control); }

void QMRealTimeSpectrumView::setSettings(const QVariantMap &settings) {
    _isLogarithmic = settings["logScale"].toBool();
    _control = settings["vscale"].toDouble();
    const int channels = settings["stereo"].toBool() ? 2 : 1, jump = settings["jump"].toInt();
    // Analyses all samples even if only low frequencies are shown. With fewer samples, higher frequencies
    // would appear among them.
    const auto frames = std::bit_floor(unsigned(jump * settings["size"].toInt()));
    // Stored amplitudes fit only the channels and the resolution they were made with, so they go
    // when one of these changes. Other settings leave them in place.
    if (channels != _channels || jump != _jump || !_spectrum || unsigned(_spectrum->size()) != frames) {
        _channels = channels;
        _jump = jump;
        _spectrum.emplace(std::countr_zero(frames), WindowFunction::Hann);
        _amplitudes.clear();
    }
    arrange();
}

double QMRealTimeSpectrumView::levelOf(double amplitude) const {
    constexpr double Linear = 5.66; // a single tone of music is far below full scale
    // With a range of 40 dB, an amplitude of 0.1 has -20 dB and level 0.5. On the linear scale
    // without gain it has 0.566. The lower limit of 1e-9 avoids the logarithm of zero.
    const double level = _isLogarithmic
                             ? 1 + 20 * std::log10(std::max(amplitude, 1e-9)) / spectrumRange(_control)
                             : amplitude * Linear * spectrumGain(_control);
    return std::clamp(level, 0.0, 1.0);
}

void QMRealTimeSpectrumView::advance(const QMRealTimeCapture &capture) {
    using Channel = QMRealTimeCapture::Channel;
    const double mean = windowMean(WindowFunction::Hann);
    std::vector<float> samples(size_t(_spectrum->size()));
    _amplitudes.assign(size_t(_channels), {});
    for (int channel = 0; channel < _channels; ++channel) {
        capture.getSound(capture.position() - int64_t(samples.size()), samples,
                         _channels == 1 ? Channel::Both : Channel(channel));
        const auto &bins = _spectrum->of(samples.data());
        // Keeps only the lowest part of the spectrum, including the bin at its upper end. Of 4097
        // bins, a jump of 4 leaves bins 0 to 1024.
        for (size_t bin = 0; bin <= (bins.size() - 1) / size_t(_jump); ++bin)
            _amplitudes[size_t(channel)].push_back(double(std::abs(bins[bin])) / mean);
    }
    updatePlot({{}, plot().size()});
}

std::vector<LiveView::Line> QMRealTimeSpectrumView::columns() const {
    // Every second line has a label. With a jump of 1, the picture ends at 22.05 kHz, with lines
    // every 2 kHz and labels every 4; with a jump of 4 it ends at 5.5 kHz, with lines every 0.5
    // kHz.
    const double highest = QMRealTimeCapture::Rate / 2000 / _jump, step = highest > 12  ? 4
                                                                          : highest > 6 ? 2
                                                                                        : 1;
    std::vector<Line> lines;
    for (double kilohertz = 0; kilohertz < highest; kilohertz += step / 2)
        lines.push_back(
            {kilohertz / highest, std::fmod(kilohertz, step) == 0 ? tr("%1 kHz").arg(kilohertz) : QString()});
    return lines;
}

std::vector<LiveView::Line> QMRealTimeSpectrumView::rows() const {
    std::vector<Line> lines;
    const auto add = [&](double level, const QString &label) {
        // Two channels share the middle as their zero: level 0.5 gives lines at 0.75 and 0.25.
        // Level 0 is added once, since both lines would coincide.
        lines.push_back({_channels == 1 ? level : (1 + level) / 2, label});
        if (_channels == 2 && level > 0)
            lines.push_back({(1 - level) / 2, label});
    };
    const double range = spectrumRange(_control), step = range > 60.0 / _channels ? 20 : 10;
    for (double decibels = 0; _isLogarithmic && decibels <= range; decibels += step)
        add(1 - decibels / range, tr("%1 dB").arg(-decibels));
    for (double level = 0; !_isLogarithmic && level <= 1; level += 0.25)
        add(level, QString::number(level / levelOf(1e-4) * 1e-4, 'g', 2));
    return lines;
}

/// Returns the level of each column of points: between two bins an interpolated one, or else the highest of
/// its bins.
std::vector<double> QMRealTimeSpectrumView::levels(const std::vector<double> &amplitudes) const {
    std::vector<double> levels;
    const double step = double(amplitudes.size() - 1) / plot().width();
    for (int x = 0; x < plot().width(); ++x) {
        // With 1025 amplitudes on 512 points, each column takes the higher of two bins, so that no
        // narrow peak is lost. On 2048 points, column 1 lies halfway between bins 0 and 1 and gets
        // the mean of their levels.
        const auto bin = size_t(x * step), end = std::min(size_t((x + 1) * step), amplitudes.size() - 1);
        const double part = x * step - double(bin);
        levels.push_back(end > bin + 1
                             ? levelOf(*std::max_element(&amplitudes[bin], &amplitudes[end]))
                             : levelOf(amplitudes[bin]) * (1 - part) + levelOf(amplitudes[bin + 1]) * part);
    }
    return levels;
}

void QMRealTimeSpectrumView::paintPlot(QPainter &painter, const QRect &) {
    const QColor color = QMVelmoraController::colorForKey("QMWaveformColor");
    const QColor area = over(QMVelmoraController::colorForKey("QMBackgroundColor").rgb(), color, 0.35);
    const double base = plot().height() / double(_channels);
    for (size_t channel = 0; channel < _amplitudes.size(); ++channel) {
        // The first channel grows upwards from the base and the second downwards. A single channel
        // has its base at the bottom and uses the full height.
        const double height = channel == 0 ? -base : base;
        const std::vector<double> levels = this->levels(_amplitudes[channel]);
        QList<QLineF> outline;
        painter.setRenderHint(QPainter::Antialiasing, false);
        for (int x = 0; x < int(levels.size()); ++x) {
            const double level = levels[size_t(x)] * height;
            // Upward bars have a negative height, which normalized() turns into a proper
            // rectangle.
            painter.fillRect(QRectF(x, base, 1, level).normalized(), area);
            // Connects the middles of neighbouring columns, so the first column has no line of its
            // own.
            if (x > 0)
                outline.emplaceBack(x - 0.5, base + levels[size_t(x) - 1] * height, x + 0.5, base + level);
        }
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(color, 1.3 * scale()));
        painter.drawLines(outline);
    }
}
