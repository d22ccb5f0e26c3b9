#pragma once

#include "app/analysis/Spectrum.h"
#include "app/display/QMScrollableView.h"
#include "platform/events/Notifications.h"

class QMFrequencyScaleView;
class QMGenericScaleView;

/// The plot of a spectrum, with a bar for each bin. If several bins share a column, it shows the highest. It
/// tells the tone under the pointer, and marks that tone and its harmonics. Left and Right move that place,
/// in larger steps together with Shift. Positions are bins.
///
/// The user defaults have the settings of the plot ("QMSpectrum…"). Changes take effect at once.
class QMSpectrumView : public QMScrollableView {
    Q_OBJECT
public:
    /// Creates a plot. The scales follow it, and its grid lines are at their labels.
    QMSpectrumView(const Spectrum &spectrum, QMFrequencyScaleView &frequencies, QMGenericScaleView &levels);

    /// Returns the tone at or near a frequency: "440.3 Hz / -12.4 dB".
    QString readOutAt(double frequency) const;

    /// Paints for a printer: in a higher resolution, and on white.
    void setPrinting(bool printing) { _isPrinting = printing; }

Q_SIGNALS:
    /// Emitted with the tone under the pointer and the nearest note, or with "--" when the pointer has left
    /// the plot.
    void pointed(const QString &readOut, const QString &note);
    /// Emitted when a key leads beyond an edge, with the points to scroll towards the start.
    void scrollWanted(double points);
    void resized(double width);

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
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
    double _highest = 1;   ///< of the linear scale; 1 is full scale
    std::optional<double> _pointer;
    bool _isPrinting = false;
};
