#pragma once

#include "framework/model/QMSummary.h"

#include <QWidget>
#include <optional>

/// Shows the whole sound as one small waveform, for the strip. Pressing or dragging moves the play head.
class QMScrubberView : public QWidget {
    Q_OBJECT
public:
    explicit QMScrubberView(QWidget *parent = nullptr);
    QSize sizeHint() const override { return {310, 30}; }

    /// Sets peaks that are evenly spread over the whole sound.
    void setData(const std::vector<QMPeak> &peaks);
    /// As a fraction of the length; nullopt hides the play head.
    void setPosition(std::optional<double> position);

Q_SIGNALS:
    void resized();
    void movedToPosition(double position);

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    std::vector<QMPeak> _peaks;
    std::optional<double> _position;
};
