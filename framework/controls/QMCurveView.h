#pragma once

#include <QWidget>
#include <functional>
#include <optional>
#include <vector>

/// Draws decibels over frequencies. Points of the curve can be dragged up and down; whoever owns the settings
/// does what the signals say, and sets the curve anew.
class QMCurveView : public QWidget {
    Q_OBJECT
    Q_PROPERTY(double minimum MEMBER _minimum) ///< decibels
    Q_PROPERTY(double maximum MEMBER _maximum)
    Q_PROPERTY(double ground MEMBER _ground) ///< that the area under the curve stands on; unless told, 0
public:
    explicit QMCurveView(QWidget *parent = nullptr);

    using Curve = std::function<double(double frequency)>;
    void setCurve(const Curve &decibels);

    /// From the left edge to the right one. Unless told, 20 Hz to half of 44,100 Hz.
    void setFrequencies(double lowest, double highest);
    /// Has points there. They are labelled in place of round frequencies.
    void setPoints(const std::vector<double> &frequencies);
    /// Frequencies from there on are grey: the sound has none.
    void setEnd(double frequency);

Q_SIGNALS:
    void pointMoved(int point, double decibels);
    void pointReset(int point); ///< by a double click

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
