#pragma once

#include "app/analysis/live/LiveView.h"
#include "framework/dsp/BlockSpectrum.h"

/// How loud each of some bands of frequencies is, which share ten octaves. A tone of full scale has 0 dB.
///
/// Settings: "bands"; "speed", 0 to 3, with which they follow the sound; "vscale", the range in dB.
class QMRTAView : public LiveView {
public:
    QMRTAView();

    void advance(const QMRealTimeCapture &capture) override;
    void restart() override;
    void setSettings(const QVariantMap &settings) override;

    double level(int band) const; ///< dB

private:
    std::vector<Line> columns() const override;
    std::vector<Line> rows() const override;
    void paintPlot(QPainter &painter, const QRect &part) override;
    double energyOf(const std::vector<float> &powers, int band) const;

    BlockSpectrum _spectrum;
    std::vector<double> _energies; ///< of the bands, smoothed
    double _delay = 0.8;           ///< how much the past counts, beside the present
    double _range = 100;
};
