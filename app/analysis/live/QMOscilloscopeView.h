#pragma once

#include "app/analysis/live/LiveView.h"

/// The shape of a wave. One that repeats itself stands still, down to 20 Hz.
///
/// Settings: "stereo", "hscale" in milliseconds and "vscale", a factor.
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
    double _span = 20; ///< milliseconds
    double _gain = 1;
    std::vector<std::vector<float>> _samples; ///< a channel each, from the one before the left edge on
    double _before = 0;                       ///< how much of a frame lies between that one and the edge
};
