#pragma once

#include "app/analysis/live/LiveView.h"
#include "framework/dsp/BlockSpectrum.h"

/// Shows the levels of frequency bands, which divide ten octaves. A tone at full scale has 0 dB.
///
/// Settings: "bands"; "speed" from 0 to 3, with which the levels follow the sound; "vscale", the range in dB.
class QMRTAView : public LiveView {
public:
    QMRTAView();

    void advance(const QMRealTimeCapture &capture) override;
    void restart() override;
    void setSettings(const QVariantMap &settings) override;

    double level(int band) const; ///< in dB

private:
    std::vector<Line> columns() const override;
    std::vector<Line> rows() const override;
    void paintPlot(QPainter &painter, const QRect &part) override;
    double energyOf(const std::vector<float> &powers, int band) const;

    BlockSpectrum _spectrum;
    std::vector<double> _energies; ///< the smoothed power of each band
    double _delay = 0.8;           ///< the weight of the past, compared with 1 for the present
    double _range = 100;
};
