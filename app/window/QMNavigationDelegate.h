#pragma once

#include "app/shell/QMPaletteDelegate.h"

#include <QCoreApplication>
#include <cmath>

class QGridLayout;
class QLabel;
class QSlider;

/// A window that the navigator zooms while it is in front. Zooms are natural logarithms.
class QMNavigable {
public:
    virtual ~QMNavigable() = default;
    static inline const double HighestMagnification = std::log(64);

    virtual double logZoom() const = 0; ///< the logarithm of frames per point
    virtual void setLogZoom(double zoom) = 0;
    virtual std::pair<double, double> logZoomRange() const = 0;
    /// The logarithm of the waveforms' vertical scale, from 0 to HighestMagnification.
    virtual double magnification() const = 0;
    virtual void setMagnification(double magnification) = 0;
    virtual QString magnifyText() const = 0;
};

/// The navigator: a palette that zooms the document in front, and jumps to places in it.
class QMNavigationDelegate : public QMPaletteDelegate {
    Q_DECLARE_TR_FUNCTIONS(QMNavigationDelegate)
public:
    QMNavigationDelegate();

private:
    QSlider *addSlider(QGridLayout *grid, int row, const QString &title);
    void showFront();
    void setZoom(int value);
    void setMagnification(int value);

    QSlider *_zoom;
    QSlider *_magnification;
    QLabel *_magnifyText;
};
