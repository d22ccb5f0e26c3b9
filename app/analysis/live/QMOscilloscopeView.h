#pragma once

#include "app/analysis/live/LiveView.h"

/// Shows the shape of a wave. Periodic waves from 20 Hz on stand still.
///
/// Settings: "stereo"; "hscale", the width in milliseconds; and "vscale", a factor.
class QMOscilloscopeView : public LiveView {
public:
    void advance(const QMRealTimeCapture &capture) override;
    void setSettings(const QVariantMap &settings) override;

private:
    std::vector<Line> columns() const override;
    void paintGround(QPainter &painter) const override;
    void paintPlot(QPainter &painter, const QRect &part) override;
    QList<QLineF> trace(const std::vector<float> &samples, double top, double height) const;

    int _channels = 1;
    double _span = 20; ///< in milliseconds
    double _gain = 1;
    /// For each channel, starting with the sample before the left edge.
    std::vector<std::vector<float>> _samples;
    double _before = 0; ///< the distance between that sample and the edge, in frames
};
