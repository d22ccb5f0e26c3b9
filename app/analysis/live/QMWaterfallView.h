#pragma once

#include "app/analysis/QMSonogramView.h"
#include "app/analysis/live/Sweep.h"

class QMRealTimeCapture;

/// A sonogram that grows with a live input. No frame is left out.
class QMWaterfallView : public QMSonogramView {
public:
    QMWaterfallView();

    void advance(const QMRealTimeCapture &capture);
    void restart() { _seen = -1; }
    /// Sets the look, and the number of columns per second.
    void setLook(const SonogramLook &look, int speed);
    const Sweep<SonogramColumn> &columns() const { return _columns; }

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void add(SonogramColumn &&column);
    void drawColumns(const ColumnRange &range);

    SonogramLook _look;
    int _speed = 10;
    std::optional<SonogramBands> _bands;
    std::vector<float> _samples; ///< the samples of a block
    int64_t _seen = -1;    ///< the end of the last column, as a position in the capture; -1 at the beginning
    int64_t _analysed = 0; ///< the end of the last block
    Sweep<SonogramColumn> _columns;
    QImage _image;
};
