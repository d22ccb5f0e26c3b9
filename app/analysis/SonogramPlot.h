#pragma once

#include <QWidget>

class QMGenericScaleView;
class QMSonogramView;
struct SonogramLook;

/// A sonogram beside its frequencies, as it is seen in a window and on paper.
class SonogramPlot : public QWidget {
public:
    static constexpr int Margin = 40; ///< points, for the frequencies

    SonogramPlot();
    explicit SonogramPlot(QMSonogramView *view);

    QMSonogramView *view() const { return _view; }
    /// Tells the frequency under the pointer.
    QWidget *makeReadOut() const;
    /// The rate of the sound comes first.
    void setLook(const SonogramLook &look);

private:
    QMGenericScaleView *_frequencies;
    QMSonogramView *_view;
};
