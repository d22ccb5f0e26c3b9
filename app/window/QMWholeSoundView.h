#pragma once

#include "app/display/QMScrollableView.h"
#include "app/window/WholeSound.h"

#include <QPixmap>
#include <QTimer>

class QMMarkerList;
class QMNotificationView;
class QMViewController;

/// The overview above the tracks. It shows the whole sound, with a frame around the part that the window
/// shows. Dragging the frame scrolls, and dragging its edges zooms. A click elsewhere scrolls there, and a
/// double click scrolls to the selection.
class QMWholeSoundView : public QMScrollableView {
    Q_OBJECT
public:
    /// The margin at both ends, in points. The tracks have the same one, so that their columns match the
    /// overview when the window shows everything.
    static constexpr double Margin = 15;

    explicit QMWholeSoundView(QWidget *parent = nullptr);
    QSize minimumSizeHint() const override { return {100, 40}; }

    void setController(QMViewController *controller);
    void setMarkers(const std::shared_ptr<QMMarkerList> &markers);
    void setPlayHead(std::optional<int64_t> position); ///< nullopt hides the play head

    void addTrack(const std::shared_ptr<QMTrack> &track, int index);
    void moveTrack(const std::shared_ptr<QMTrack> &track, int index);
    void removeTrack(const std::shared_ptr<QMTrack> &track);

    /// Returns whether the sound is long enough for an overview to make sense.
    bool longEnough() const { return _longEnough; }
    /// Stops all work of the overview while it is hidden.
    void setPaused(bool paused);
    /// Called when the window has scrolled or zoomed.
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
        double left, right; ///< the edges of the frame at that time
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
    Colours _colours; ///< with which the picture was drawn
    bool _longEnough = false;
    bool _paused = false;
    QMViewController *_controller = nullptr;
    std::shared_ptr<QMMarkerList> _markers;
    std::optional<int64_t> _playHead;
    std::optional<Drag> _drag;
    QMNotificationView *const _updating;
    QTimer _late;
};
