#pragma once

#include <QWidget>

class QMGenericScaleView;
class QMSonogramView;
struct SonogramLook;

/// A sonogram with its scale of frequencies, in a window or on paper.
class SonogramPlot : public QWidget {
public:
    static constexpr int Margin = 40; ///< the width of the scale, in points

    SonogramPlot();
    explicit SonogramPlot(QMSonogramView *view);

    QMSonogramView *view() const { return _view; }
    /// Creates a label that shows the frequency under the pointer.
    QWidget *makeReadOut() const;
    /// Call it after the view's rate has been set.
    void setLook(const SonogramLook &look);

private:
    QMGenericScaleView *_frequencies;
    QMSonogramView *_view;
};
