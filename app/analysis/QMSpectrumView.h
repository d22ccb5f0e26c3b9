#pragma once

#include "app/analysis/Spectrum.h"
#include "app/display/QMScrollableView.h"
#include "platform/events/Notifications.h"

class QMFrequencyScaleView;
class QMGenericScaleView;

/// The plot of a spectrum: a bar for each bin, and where many of them share a column, their highest. It tells
/// what is under the pointer, and marks that tone and its harmonics. Positions are bins.
///
/// How it looks is kept in the user defaults ("QMSpectrum…"), and followed at once.
class QMSpectrumView : public QMScrollableView {
    Q_OBJECT
public:
    /// The scales show what the plot shows, and its lines are where they have labels.
    QMSpectrumView(const Spectrum &spectrum, QMFrequencyScaleView &frequencies, QMGenericScaleView &levels);

    /// "440.3 Hz / -12.4 dB": what is there, or near there.
    QString readOutAt(double frequency) const;

    /// Paints finer than for the screen, and on white.
    void setPrinting(bool printing) { _isPrinting = printing; }

Q_SIGNALS:
    /// What is under the pointer, and the note that is nearest. "--": it is elsewhere.
    void pointed(const QString &readOut, const QString &note);
    void resized(double width);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void viewChanged() override;

private:
    void followSettings(const platform::Notice & = {});
    int64_t binAt(double x) const;
    Tone toneAt(int64_t bin) const;
    void point(std::optional<double> x);
    double heightOf(double amplitude) const; ///< in points from the lower edge
    void paintGrid(QPainter &painter) const;
    void paintBars(QPainter &painter) const;
    void paintHarmonics(QPainter &painter) const;

    const Spectrum _spectrum;
    std::vector<float> _amplitudes;
    QMFrequencyScaleView &_frequencies;
    QMGenericScaleView &_levels;
    bool _isLogarithmic = true;
    bool _snaps = true;
    double _lowest = -100; ///< dB
    double _highest = 1;   ///< of the linear scale
    std::optional<double> _pointer;
    bool _isPrinting = false;
};
