#pragma once

#include "app/display/QMScrollableView.h"
#include "app/display/WaveCollector.h"
#include "app/display/WavePicture.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/events/Notifications.h"

#include <QBasicTimer>
#include <QPointer>
#include <optional>

class QMSound;
class QMValueDisplayer;
class QMViewController;
struct QMClip;

/// Shows the waveform of a sound, at any zoom from the whole sound down to single samples. The user selects
/// in it. Notices are posted when that begins and ends (QMSound::SelectingStarted).
///
/// A click sets the insertion point, and a drag selects, in all channels. The edges of the selection can be
/// dragged. Escape cancels a drag.
class QMSoundView : public QMScrollableView {
    Q_OBJECT
public:
    explicit QMSoundView(QWidget *parent = nullptr);
    ~QMSoundView() override;

    void setSound(const std::shared_ptr<QMSound> &sound); ///< null shows nothing
    const std::shared_ptr<QMSound> &sound() const { return _sound; }
    /// Sets the controller that scrolls during drags and with keys. It must outlive the view. With null, the
    /// view doesn't scroll.
    void setViewController(QMViewController *controller) { _controller = controller; }

    void setMagnification(double factor); ///< the factor by which the waveform is drawn higher
    /// Sets whether the user works in this view, which then looks active.
    void setActive(bool active);
    bool isActive() const { return _active; }
    void setMuted(bool muted); ///< draws the waveform in grey, because the sound isn't heard
    void setCanSelect(bool can) { _canSelect = can; }
    /// Shows all channels in a single lane, for views with little room.
    void setMerged(bool merged) { _isMerged = merged; }
    void setShowPlay(bool show);
    void setPlayHead(double position); ///< on the timeline

    /// Makes painting wait until all samples are known. Printing needs this.
    void setPatient(bool patient) { _collector.setPatient(patient); }
    /// Sets the resolution for painting, for instance on paper. 0 returns to that of the screen.
    void setPixelsPerPoint(double pixels);

    QSize minimumSizeHint() const override { return {40, 20}; }
    /// Returns the place of the insertion point, where the menu key opens a menu.
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

protected:
    /// What the mouse does between press and release. Subclasses define the different drags.
    class Drag {
    public:
        virtual ~Drag() = default;
        virtual void moveTo(const QPointF &point) = 0;
        virtual void drop() {}
        virtual void cancel() {}
    };
    /// Returns the drag that a mouse press begins, or null if it has no effect.
    virtual std::unique_ptr<Drag> startDrag(const QMouseEvent &event);
    bool isDragging() const { return _drag != nullptr; }
    /// Ends the drag, or undoes it if `drop` is false. Subclasses with their own drags must call this in
    /// their destructor.
    void endDrag(bool drop);

    /// Selects on the timeline. `before` is the selection at the beginning of the drag, which decides on the
    /// clip that can be selected.
    virtual void select(const QMSoundSelection &wanted, const QMSoundSelection &before);
    /// Selects around a place on the timeline, after a double click. selectClip() does so after a triple
    /// click.
    virtual void selectPart(int64_t place) { selectClip(place); }
    virtual void selectClip(int64_t place);
    /// Returns the positions on the timeline to which drags snap.
    virtual std::vector<int64_t> catches() const { return {}; }
    /// Returns the nearest of these positions, if it is close enough to snap.
    std::optional<int64_t> catchNear(double x, const std::vector<int64_t> &catches) const;
    /// Returns the pointer's shape at a place.
    virtual QCursor cursorAt(const QPointF &point, Qt::KeyboardModifiers modifiers) const;

    /// Returns the parts with a background of their own, in frames of the sound.
    virtual std::vector<QMClip> clips() const;
    /// Draws on top of the waveform.
    virtual void paintOver(QPainter &, const QRect &) {}

    virtual void soundChanged();
    int64_t shift() const { return _shift; }
    /// Shows other data than the sound's, as a preview during a drag.
    void showData(const QMSoundData &data, int64_t shift);
    void redraw();                                             ///< including the waveform
    void showValue(const QPointF &point, const QString &text); ///< beside the pointer, during a drag
    virtual QString timeText(int64_t frames) const;
    int64_t frameAt(double x) const; ///< the nearest frame, on the timeline
    /// Returns the channels that a mouse press selects. That is one at the upper or the lower edge, and
    /// otherwise all.
    uint16_t channelsAt(double y) const;
    QMViewController *viewController() const { return _controller; }
    QRgb ground() const; ///< the background where nothing is selected
    /// Returns a line of one point's width, in the column of a position on the timeline.
    QRectF lineAt(double position) const;

    void viewChanged() override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void timerEvent(QTimerEvent *event) override;
    void changeEvent(QEvent *event) override;
    bool event(QEvent *event) override;

private:
    class Selecting;
    class SelectionDrag;
    friend class SelectionDrag;

    void dataChanged(const platform::Notice &) { soundChanged(); }
    void selectionChanged(const platform::Notice &);
    void lookChanged(const platform::Notice &) { redraw(); }

    void announceSelection();
    void paintWave(QPainter &painter, const QRegion &region);
    std::vector<WaveColours> colours(int64_t first, int64_t end, int lanes) const;
    QColor waveColour() const;
    void paintSamples(QPainter &painter, const QRect &exposed) const;
    void paintInsertionPoint(QPainter &painter) const;
    double pixelsPerPoint() const { return _pixelsPerPoint > 0 ? _pixelsPerPoint : devicePixelRatioF(); }
    double columnStep() const { return zoomLevel() / pixelsPerPoint(); }
    void updatePlayHead();
    std::optional<int64_t> selectionEdgeAt(const QPointF &point) const;
    bool isSelected(double x) const;
    void selectForMenu(const QMouseEvent &event);
    bool isThirdClick(const QMouseEvent &event) const;
    void followModifiers();
    void moveInsertionPoint(int direction, bool extend);

    std::shared_ptr<QMSound> _sound;
    QMSoundData _data;
    int64_t _shift = 0;
    QMViewController *_controller = nullptr;
    WaveCollector _collector;
    WavePicture _picture;
    double _pixelsPerPoint = 0; ///< 0 stands for those of the screen
    double _magnification = 1;
    bool _active = true;
    bool _muted = false;
    bool _canSelect = true;
    bool _isMerged = false;
    bool _showPlay = false;
    double _playHead = 0;
    bool _isFinal = false; ///< the visible picture is complete

    std::unique_ptr<Drag> _drag;
    QPointF _dragPoint;
    QPointF _doubleClick = {-1000, -1000}; ///< outside the view until there is one
    quint64 _doubleClickTime = 0;          ///< in the time of events
    QBasicTimer _scrollAlong;
    QPointer<QMValueDisplayer> _displayer;
    bool _movesStart = false; ///< the keys last moved the start of the selection
};
