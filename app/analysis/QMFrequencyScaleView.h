#pragma once

#include "app/display/QMShadedScrollableView.h"

/// The ruler above a spectrum. Its positions are the spectrum's bins.
class QMFrequencyScaleView : public QMShadedScrollableView {
    Q_OBJECT
public:
    explicit QMFrequencyScaleView(QWidget *parent = nullptr);
    QSize sizeHint() const override;

    void setBinWidth(double hertz);
    /// Returns the distance between two labels, in bins. Labels are at round numbers.
    double spacing() const { return step().hertz / _binWidth; }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    struct Step {
        double hertz;
        int subdivisions;
    };
    Step step() const;

    double _binWidth = 1;
};
