#pragma once

#include "app/display/QMScrollableView.h"
#include "app/window/WholeSound.h"

#include <QPixmap>
#include <QTimer>

class QMMarkerList;
class QMNotificationView;
class QMViewController;

/// The overview above the tracks: the whole sound, with what the window shows of it in a frame. The frame is
/// dragged to scroll, and its edges to zoom; a click elsewhere goes there, a double click to the selection.
class QMWholeSoundView : public QMScrollableView {
    Q_OBJECT
public:
    /// Points at both ends. With the same ones for the tracks, all columns agree when the window shows all.
    static constexpr double Margin = 15;

    explicit QMWholeSoundView(QWidget *parent = nullptr);
    QSize minimumSizeHint() const override { return {100, 40}; }

    void setController(QMViewController *controller);
    void setMarkers(const std::shared_ptr<QMMarkerList> &markers);
    void setPlayHead(std::optional<int64_t> position); ///< none: it isn't shown

    void addTrack(const std::shared_ptr<QMTrack> &track, int index);
    void moveTrack(const std::shared_ptr<QMTrack> &track, int index);
    void removeTrack(const std::shared_ptr<QMTrack> &track);

    /// Whether there is enough for an overview to make sense.
    bool longEnough() const { return _longEnough; }
    /// While it is hidden it has no work.
    void setPaused(bool paused);
    /// The window has scrolled or zoomed.
    void showVisiblePart() { update(); }

Q_SIGNALS:
    void longEnoughChanged(bool longEnough);

protected:
    void viewChanged() override { redraw(); }
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    enum class Part { Outside, Inside, LeftEdge, RightEdge };
    struct Drag {
        Part part;
        double pressedAt;
        double left, right; ///< of the visible part at that time
    };

    struct Colours {
        QColor window, background, waveform;
        bool operator==(const Colours &) const = default;
    };

    void soundChanged();
    void collect();
    void collected();
    void markersChanged(const platform::Notice &) { update(); }
    const QPixmap &picture();
    void drawLane(QPainter &painter, const WholeSound::Lane &lane, double top, double bottom) const;
    void redraw();
    void drawVisiblePart(QPainter &painter) const;
    QRectF visiblePart() const;
    Part partAt(double x) const;
    void updatePlayHead();
    QRectF playLine() const;

    WholeSound _sound;
    QPixmap _picture;
    Colours _colours; ///< of the picture
    bool _longEnough = false;
    bool _paused = false;
    QMViewController *_controller = nullptr;
    std::shared_ptr<QMMarkerList> _markers;
    std::optional<int64_t> _playHead;
    std::optional<Drag> _drag;
    QMNotificationView *const _updating;
    QTimer _late;
};
