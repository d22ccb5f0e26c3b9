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

/// The waveform of a sound, at any zoom from all of it down to single samples. The user selects in it, and it
/// says when that starts and stops (QMSound::SelectingStarted).
///
/// A click places the insertion point and a drag selects, in all channels. The edges of what is selected can
/// be dragged, and Escape drops it.
class QMSoundView : public QMScrollableView {
    Q_OBJECT
public:
    explicit QMSoundView(QWidget *parent = nullptr);
    ~QMSoundView() override;

    void setSound(const std::shared_ptr<QMSound> &sound); ///< null: none
    const std::shared_ptr<QMSound> &sound() const { return _sound; }
    /// Helps to scroll along with the mouse and the keys. It outlives the view; null: it doesn't scroll.
    void setViewController(QMViewController *controller) { _controller = controller; }

    void setMagnification(double factor); ///< how much higher than full scale the waveform is drawn
    /// Whether the user works in it: then it shows that.
    void setActive(bool active);
    bool isActive() const { return _active; }
    void setMuted(bool muted); ///< it isn't heard: its waveform is grey
    void setCanSelect(bool can) { _canSelect = can; }
    /// Shows all channels in one lane, where there is little room.
    void setMerged(bool merged) { _isMerged = merged; }
    void setShowPlay(bool show);
    void setPlayHead(double position); ///< on the timeline

    /// Waits for samples while it paints, as a printer needs it.
    void setPatient(bool patient) { _collector.setPatient(patient); }
    /// Paints finer than for the screen. 0: for the screen again.
    void setPixelsPerPoint(double pixels);

    QSize minimumSizeHint() const override { return {40, 20}; }
    /// Says where the insertion point is, so that the menu key opens a menu there.
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

protected:
    /// What the mouse does from press to release.
    class Drag {
    public:
        virtual ~Drag() = default;
        virtual void moveTo(const QPointF &point) = 0;
        virtual void drop() {}
        virtual void cancel() {}
    };
    /// Null: that press does nothing.
    virtual std::unique_ptr<Drag> startDrag(const QMouseEvent &event);
    bool isDragging() const { return _drag != nullptr; }
    /// No: takes back what it did. Subclasses with a drag of their own do this before they go.
    void endDrag(bool drop);

    /// Selects on the timeline. What was selected when the user began tells between which clips to decide.
    virtual void select(const QMSoundSelection &wanted, const QMSoundSelection &before);
    /// What a double click selects around a place on the timeline, and a third click.
    virtual void selectPart(int64_t place) { selectClip(place); }
    virtual void selectClip(int64_t place);
    /// Where on the timeline the mouse catches while it drags.
    virtual std::vector<int64_t> catches() const { return {}; }
    /// The nearest of these places, if it is close enough to catch.
    std::optional<int64_t> catchNear(double x, const std::vector<int64_t> &catches) const;
    /// How the pointer looks over a place.
    virtual QCursor cursorAt(const QPointF &point, Qt::KeyboardModifiers modifiers) const;

    /// The parts that have a background of their own, in frames of the sound.
    virtual std::vector<QMClip> clips() const;
    /// Draws over the waveform.
    virtual void paintOver(QPainter &, const QRect &) {}

    virtual void soundChanged();
    int64_t shift() const { return _shift; }
    /// Shows data that may differ from the sound's, while something is dragged.
    void showData(const QMSoundData &data, int64_t shift);
    void redraw();                                             ///< the waveform too
    void showValue(const QPointF &point, const QString &text); ///< beside the pointer, while it drags
    virtual QString timeText(int64_t frames) const;
    int64_t frameAt(double x) const; ///< the nearest one on the timeline
    /// All, but for those narrow strips at the upper and the lower edge that mean one alone.
    uint16_t channelsAt(double y) const;
    QMViewController *viewController() const { return _controller; }
    QRgb ground() const; ///< behind the waveform, where nothing is selected
    /// A line as wide as a point, in the column of a position on the timeline.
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
    double _pixelsPerPoint = 0; ///< 0: those of the screen
    double _magnification = 1;
    bool _active = true;
    bool _muted = false;
    bool _canSelect = true;
    bool _isMerged = false;
    bool _showPlay = false;
    double _playHead = 0;
    bool _isFinal = false; ///< what is shown

    std::unique_ptr<Drag> _drag;
    QPointF _dragPoint;
    QPointF _doubleClick = {-1000, -1000}; ///< there was none here
    quint64 _doubleClickTime = 0;          ///< as events tell it
    QBasicTimer _scrollAlong;
    QPointer<QMValueDisplayer> _displayer;
    bool _movesStart = false; ///< by the keys: the end that was moved last
};
