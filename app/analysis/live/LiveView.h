#pragma once

#include <QPixmap>
#include <QWidget>
#include <vector>

class QMRealTimeCapture;

/// The picture of a live window: a plot with labels in its margins. In a large window, lines and labels are
/// larger, so that they can be read from afar.
class LiveView : public QWidget {
public:
    LiveView();

    /// Shows the sound that has been captured since the last call.
    virtual void advance(const QMRealTimeCapture &capture) = 0;
    /// Called when the following sound comes from another input.
    virtual void restart() {}
    /// Takes over the user's settings from the window.
    virtual void setSettings(const QVariantMap &settings) = 0;
    /// Shows a message instead of sound. An empty text removes it.
    void setMessage(const QString &message);

protected:
    /// A line across the plot, at a position from 0 to 1: from left to right, or from bottom to top.
    struct Line {
        double place;
        QString label = {};
    };
    virtual std::vector<Line> columns() const = 0;
    virtual std::vector<Line> rows() const { return {}; }
    /// Paints behind the lines. The result is kept as a picture.
    virtual void paintGround(QPainter &) const {}
    /// Paints the exposed part of the plot. All coordinates are points of the plot.
    virtual void paintPlot(QPainter &painter, const QRect &part) = 0;

    QRect plot() const { return _plot; }
    double scale() const; ///< the factor by which lines and labels are larger than in a small window
    void arrange();       ///< call it when the lines have changed
    void updatePlot(const QRect &part) { update(part.translated(_plot.topLeft())); }

    /// Shades the upper half of each lane, so that the level of silence is visible.
    void shadeLanes(QPainter &painter, int lanes) const;

    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    void paintBackground();

    QRect _plot;
    QPixmap _background; ///< null if it has to be painted anew
    QString _message;
};
