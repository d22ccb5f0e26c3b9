#pragma once

#include "framework/controls/LevelPeak.h"

#include <QPixmap>
#include <QTimer>
#include <QWidget>

/// The level meter of a channel. Its value is 25 times the square root of the amplitude: 25 is 0 dB, 12.5 is
/// -12 dB. A line marks the last peak, with its level in decibels.
class QMSoundLevelIndicator : public QWidget {
    Q_OBJECT
    Q_PROPERTY(double value READ value WRITE setValue)
public:
    explicit QMSoundLevelIndicator(QWidget *parent = nullptr);

    double value() const { return _value; }
    void setValue(double value);
    void resetPeak();

    QSize sizeHint() const override { return {200, 16}; }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    int litPixels() const; ///< counted from the left
    int peakColumn() const { return int(_peak.held() / LevelPeak::FullScale * width()) - 1; }
    int peakDecibels() const; ///< returns a positive number if there is no peak
    void takePeak();
    const QPixmap &bar();
    void drawPeak(QPainter &painter, const QRectF &unlit) const;
    void drawEdges(QPainter &painter) const;

    double _value = 0;
    LevelPeak _peak;
    QTimer _peakEnd;
    QPixmap _bar; ///< the fully lit bar; cached, because meters are drawn some thirty times a second
};
