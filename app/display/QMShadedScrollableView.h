#pragma once

#include "app/display/QMScrollableView.h"

#include <functional>

/// A softly shaded strip that scrolls together with a plot or a waveform, such as a ruler or the flags of
/// markers.
class QMShadedScrollableView : public QMScrollableView {
public:
    explicit QMShadedScrollableView(QWidget *parent = nullptr);

protected:
    /// Draws the background. Subclasses draw the rest on top.
    void paintEvent(QPaintEvent *event) override;

    /// Ticks along the upper edge: large ones that many positions apart, from 0 on, each with a label at its
    /// right, and small ones that part the space between them into so many.
    void drawTicks(QPainter &painter, const QRect &exposed, double spacing, int subdivisions,
                   const std::function<QString(double position)> &label) const;
};
