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

    /// Draws ticks along the upper edge. Large ones are `spacing` positions apart, beginning at 0, and have a
    /// label on their right. Small ones divide the space between them into `subdivisions` parts.
    void drawTicks(QPainter &painter, const QRect &exposed, double spacing, int subdivisions,
                   const std::function<QString(double position)> &label) const;
};
