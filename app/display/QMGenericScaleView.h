#pragma once

#include <QWidget>
#include <functional>
#include <vector>

/// The axis of a plot. It runs from left to right below the plot or, if the view is higher than wide, from
/// bottom to top on the left of the plot.
class QMGenericScaleView : public QWidget {
public:
    explicit QMGenericScaleView(QWidget *parent = nullptr) : QWidget(parent) {}
    QSize sizeHint() const override { return {40, 40}; }

    void setMin(double min) { set(_min, min); }
    void setMax(double max) { set(_max, max); }
    /// A logarithmic axis needs a minimum above 0.
    void setLogarithmic(bool logarithmic) { set(_logarithmic, logarithmic); }
    /// Set the distance in points between the smallest or the largest value and its end of the axis.
    void setBottomMargin(double points) { set(_bottomMargin, points); }
    void setTopMargin(double points) { set(_topMargin, points); }
    /// Returns the label of a tick. By default, that is the plain number.
    using Label = std::function<QString(double value, double max)>;
    void setLabel(const Label &label) { set(_label, label); }

    /// Returns the values with a tick and a label, for the grid lines of the plot.
    std::vector<double> labelled() const;
    /// Returns the position of a value's tick in points, from the left or, on a vertical axis, from the top.
    double placeOf(double value) const;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    template <class T> void set(T &member, const T &value) {
        member = value;
        update();
    }
    bool isHorizontal() const { return width() > height(); }
    double axisLength() const;
    double distance(double value) const; ///< from the smallest value, in points
    std::vector<double> ticks(double spacing) const;
    QString labelFor(double value) const;

    double _min = 0;
    double _max = 1;
    bool _logarithmic = false;
    double _bottomMargin = 0;
    double _topMargin = 0;
    Label _label;
};
