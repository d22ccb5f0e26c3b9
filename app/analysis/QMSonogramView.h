#pragma once

#include "app/analysis/SonogramPicture.h"
#include "app/display/QMScrollableView.h"

#include <optional>

/// Shows frequencies over time, with one column and one row per point. It tells the frequency under the
/// pointer.
class QMSonogramView : public QMScrollableView {
    Q_OBJECT
public:
    explicit QMSonogramView(QWidget *parent = nullptr);

    void setData(const QMSoundData &data);
    void setLook(const SonogramLook &look);

    /// Sets all visible columns, for a view on paper, which doesn't compute any itself.
    void setColumns(const std::map<int64_t, SonogramColumn> &columns);
    ColumnRange visibleColumns() const;

    double highestFrequency() const { return rate() / (2 * _look.analysis.jump); }
    double frequencyAt(double y) const;
    /// Returns text like "Frequency: 1240.5 Hz (D♯6)", or with "--" if the pointer is elsewhere.
    QString readOut() const;

Q_SIGNALS:
    void pointed();
    void clicked(int64_t position);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void viewChanged() override;

private:
    void collect();
    void redraw();
    void point(std::optional<double> y);

    std::optional<QMSoundData> _data;
    SonogramLook _look;
    SonogramCollector _collector;
    std::map<int64_t, SonogramColumn> _fixed;
    SonogramPicture _picture;
    bool _isDrawn = false; ///< all known columns are in the picture
    std::optional<double> _pointer;
};
