#pragma once

#include <QWidget>

class QMFrequencyScaleView;
class QMSpectrumView;
struct Spectrum;

/// A spectrum between its two scales, in a window or on paper.
class SpectrumPlot : public QWidget {
public:
    explicit SpectrumPlot(const Spectrum &spectrum);

    QMSpectrumView *view() const { return _view; }
    QMFrequencyScaleView *frequencies() const { return _frequencies; }

private:
    QMFrequencyScaleView *_frequencies;
    QMSpectrumView *_view;
};
