#pragma once

#include <QPointer>
#include <QSlider>
#include <QStyle>
#include <QTimer>
#include <functional>

class QMValueDisplayer;

/// A slider that shows its value beside the knob while the user moves it. The knob jumps to the place of a
/// click. The slider counts in whole steps; `divisor` is the number of steps for a value of 1.
class QMDisplaySlider : public QSlider {
    Q_OBJECT
    Q_PROPERTY(int divisor MEMBER _divisor)
    Q_PROPERTY(bool showsBelow MEMBER _showsBelow)
public:
    explicit QMDisplaySlider(QWidget *parent = nullptr);
    ~QMDisplaySlider() override;

    /// Sets how a value is shown. By default, the value is the natural logarithm of the number shown: 6.09 is
    /// "441".
    void setDisplay(const std::function<QString(double)> &display);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void sliderChange(SliderChange change) override;
    void hideEvent(QHideEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    QString text() const;
    QRect part(QStyle::SubControl which) const;
    int valueAt(int x) const;
    void showValue();
    void releaseDisplayer();

    int _divisor = 1;
    bool _showsBelow = false;
    bool _held = false; ///< the mouse button is pressed
    std::function<QString(double)> _display;
    QPointer<QMValueDisplayer> _displayer;
    QTimer _release;
};
