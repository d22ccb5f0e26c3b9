#pragma once

#include <QWidget>
#include <functional>
#include <optional>
#include <vector>

/// Draws decibels over frequencies. The user can drag points of the curve up and down: the view only emits
/// signals, and the owner of the settings changes them and sets the new curve.
class QMCurveView : public QWidget {
    Q_OBJECT
    Q_PROPERTY(double minimum MEMBER _minimum) ///< in decibels
    Q_PROPERTY(double maximum MEMBER _maximum)
    Q_PROPERTY(double ground MEMBER _ground) ///< the base line of the area under the curve; 0 by default
public:
    explicit QMCurveView(QWidget *parent = nullptr);

    using Curve = std::function<double(double frequency)>;
    void setCurve(const Curve &decibels);

    /// Sets the frequencies at the left and the right edge, by default 20 Hz and half of 44,100 Hz.
    void setFrequencies(double lowest, double highest);
    /// Sets the frequencies of the points. They are labelled in place of round frequencies.
    void setPoints(const std::vector<double> &frequencies);
    /// Greys out the frequencies above this one, because the sound doesn't contain them.
    void setEnd(double frequency);

Q_SIGNALS:
    void pointMoved(int point, double decibels);
    void pointReset(int point); ///< emitted at a double click

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;

private:
    double xOf(double frequency) const;
    double frequencyAt(double x) const;
    double yOf(double decibels) const;
    double decibelsAt(double y) const;
    std::optional<int> pointAt(const QPointF &place) const;

    void paintGrid(QPainter &painter) const;
    void paintCurve(QPainter &painter) const;
    void paintReadOut(QPainter &painter) const;

    double _minimum = -24, _maximum = 24, _ground = 0;
    double _lowest = 20, _highest = 22050, _end = 1e9;
    Curve _curve;
    std::vector<double> _points;
    std::optional<int> _dragged;
    std::optional<QPointF> _pointer;
};
