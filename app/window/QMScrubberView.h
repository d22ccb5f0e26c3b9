#pragma once

#include "framework/model/QMSummary.h"

#include <QWidget>
#include <optional>

/// The whole sound as one small waveform, for the strip. A press or drag moves the play position.
class QMScrubberView : public QWidget {
    Q_OBJECT
public:
    explicit QMScrubberView(QWidget *parent = nullptr);
    QSize sizeHint() const override { return {310, 30}; }

    /// From the beginning to the end, evenly.
    void setData(const std::vector<QMPeak> &peaks);
    void setPosition(std::optional<double> position); ///< as a part of the length; none: it isn't shown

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
