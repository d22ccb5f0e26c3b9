#pragma once

#include "app/analysis/live/LiveView.h"
#include "framework/dsp/BlockSpectrum.h"

#include <optional>

/// The frequencies of this moment. The second channel is drawn downwards.
///
/// Settings: "stereo"; "jump", by which the highest frequency is divided; "size", twice the number of
/// frequencies that are told apart; "logScale" for decibels, and "vscale" as spectrumRange() and
/// spectrumGain() say.
class QMRealTimeSpectrumView : public LiveView {
public:
    void advance(const QMRealTimeCapture &capture) override;
    void setSettings(const QVariantMap &settings) override;

private:
    std::vector<Line> columns() const override;
    std::vector<Line> rows() const override;
    void paintPlot(QPainter &painter, const QRect &part) override;
    double levelOf(double amplitude) const; ///< 0 to 1
    std::vector<double> levels(const std::vector<double> &amplitudes) const;

    int _channels = 1;
    int _jump = 2;
    bool _isLogarithmic = true;
    double _control = 0.8;
    std::optional<BlockSpectrum> _spectrum;
    std::vector<std::vector<double>> _amplitudes; ///< of the bins, a channel each
};

double spectrumRange(double control); ///< dB from the upper edge to the lower one
double spectrumGain(double control);  ///< of the linear scale
