#pragma once

#include <QWidget>
#include <functional>
#include <vector>

/// An axis along the edge of a plot, from the left to the right or, where it is higher than wide, from the
/// bottom to the top. A vertical one stands left of its plot, a horizontal one below.
class QMGenericScaleView : public QWidget {
public:
    explicit QMGenericScaleView(QWidget *parent = nullptr) : QWidget(parent) {}
    QSize sizeHint() const override { return {40, 40}; }

    void setMin(double min) { set(_min, min); }
    void setMax(double max) { set(_max, max); }
    /// Needs a minimum above 0.
    void setLogarithmic(bool logarithmic) { set(_logarithmic, logarithmic); }
    /// Points between the edge and the smallest value, and the largest.
    void setBottomMargin(double points) { set(_bottomMargin, points); }
    void setTopMargin(double points) { set(_topMargin, points); }
    /// What stands beside a tick; without one the plain number.
    using Label = std::function<QString(double value, double max)>;
    void setLabel(const Label &label) { set(_label, label); }

    /// The values that have a tick and a label, for the lines of the plot beside it.
    std::vector<double> labelled() const;
    /// Where a value's tick is, in points from the left, or from the top of a vertical axis.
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
