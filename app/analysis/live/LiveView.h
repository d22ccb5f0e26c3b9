#pragma once

#include <QPixmap>
#include <QWidget>
#include <vector>

class QMRealTimeCapture;

/// The picture of a live window: a plot, and its labels in the margins. In a high window lines and labels are
/// larger, so that they can be read across a room.
class LiveView : public QWidget {
public:
    LiveView();

    /// Takes over what has come since the last call.
    virtual void advance(const QMRealTimeCapture &capture) = 0;
    /// What comes next is the sound of another input.
    virtual void restart() {}
    /// What the user chooses in the window.
    virtual void setSettings(const QVariantMap &settings) = 0;
    /// For the user, in place of sound. Empty: there is none.
    void setMessage(const QString &message);

protected:
    /// Across the plot, at a place from 0 to 1: from the left, or from below.
    struct Line {
        double place;
        QString label = {};
    };
    virtual std::vector<Line> columns() const = 0;
    virtual std::vector<Line> rows() const { return {}; }
    /// Below the lines. Later it is not painted again.
    virtual void paintGround(QPainter &) const {}
    /// All of them paint in points of the plot.
    virtual void paintPlot(QPainter &painter, const QRect &part) = 0;

    QRect plot() const { return _plot; }
    double scale() const; ///< how much larger lines and labels are than in a small window
    void arrange();       ///< the lines are others, or where they are
    void updatePlot(const QRect &part) { update(part.translated(_plot.topLeft())); }

    /// The upper half of each lane is shaded, so that one sees where silence is.
    void shadeLanes(QPainter &painter, int lanes) const;

    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    void paintBackground();

    QRect _plot;
    QPixmap _background; ///< null: it has to be painted
    QString _message;
};
