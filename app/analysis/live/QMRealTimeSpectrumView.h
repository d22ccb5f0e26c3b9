#pragma once

#include "app/analysis/live/LiveView.h"
#include "framework/dsp/BlockSpectrum.h"

#include <optional>

/// Shows the current frequencies. The second channel is drawn upside down.
///
/// Settings: "stereo"; "jump", which divides the highest frequency; "size", twice the number of distinct
/// frequencies; "logScale" for decibels; and "vscale", for spectrumRange() and spectrumGain().
class QMRealTimeSpectrumView : public LiveView {
public:
    void advance(const QMRealTimeCapture &capture) override;
    void setSettings(const QVariantMap &settings) override;

private:
    std::vector<Line> columns() const override;
    std::vector<Line> rows() const override;
    void paintPlot(QPainter &painter, const QRect &part) override;
    double levelOf(double amplitude) const; ///< from 0 to 1
    std::vector<double> levels(const std::vector<double> &amplitudes) const;

    int _channels = 1;
    int _jump = 2;
    bool _isLogarithmic = true;
    double _control = 0.8;
    std::optional<BlockSpectrum> _spectrum;
    std::vector<std::vector<double>> _amplitudes; ///< of each channel's bins
};

double spectrumRange(double control); ///< the range of the logarithmic scale, in dB
double spectrumGain(double control);  ///< the factor of the linear scale
