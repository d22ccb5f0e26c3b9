#pragma once

#include "app/display/QMShadedScrollableView.h"

/// The ruler above a spectrum. Positions are its bins.
class QMFrequencyScaleView : public QMShadedScrollableView {
    Q_OBJECT
public:
    explicit QMFrequencyScaleView(QWidget *parent = nullptr);
    QSize sizeHint() const override;

    void setBinWidth(double hertz);
    /// Between two labels, in bins. They are at round numbers.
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
