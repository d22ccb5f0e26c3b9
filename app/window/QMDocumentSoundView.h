#pragma once

#include "app/display/QMSoundView.h"
#include "framework/model/QMTrackContent.h"

class QMSoundDocument;
class QMTrack;

/// Shows the waveform of a track in a sound window, with its clips and gaps, an envelope and the markers.
///
/// The user selects in it, and drags envelope points and the ends of gaps. With Ctrl, a drag moves clips
/// within the track or into another one, and separates clips at splits; a click on the envelope adds or
/// removes a point. The document must outlive the view.
class QMDocumentSoundView : public QMSoundView {
    Q_OBJECT
public:
    QMDocumentSoundView(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document,
                        QWidget *parent = nullptr);
    ~QMDocumentSoundView() override;

    const std::shared_ptr<QMTrack> &track() const { return _track; }

protected:
    void soundChanged() override { showTrack(); }
    std::vector<QMClip> clips() const override { return _content.clips(); }
    void select(const QMSoundSelection &wanted, const QMSoundSelection &before) override;
    void selectPart(int64_t place) override;
    void selectClip(int64_t place) override;
    std::vector<int64_t> catches() const override;
    QString timeText(int64_t frames) const override;
    std::unique_ptr<Drag> startDrag(const QMouseEvent &event) override;
    QCursor cursorAt(const QPointF &point, Qt::KeyboardModifiers modifiers) const override;

    void paintOver(QPainter &painter, const QRect &exposed) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    class ClipDrag;
    class GapDrag;
    class EnvelopeDrag;
    class ControlDrag;

    void showTrack();
    void show(const QMTrackContent &content);
    void trackChanged(const platform::Notice &) { showTrack(); }
    void envelopesChanged(const platform::Notice &);
    void followEnvelopes();
    void overlayChanged(const platform::Notice &) { update(); }
    void currentTrackChanged();
    void muteChanged(const platform::Notice &) { showMute(); }
    void showMute();

    // Return the object at a point, or null:
    const QMVolume *envelopePointAt(const QPointF &point) const;
    const QMGap *gapEndAt(const QPointF &point, Qt::KeyboardModifiers modifiers) const;
    const QMGap *lockAt(const QPointF &point) const;

    bool isOnEnvelope(const QPointF &point) const;
    bool hasKnobs() const; ///< returns whether the points of the envelope are shown
    void followPointer(int64_t gap, bool onEnvelope);
    bool canEdit() const; ///< returns false while a task works on the document
    bool canMoveClipAt(const QPointF &point) const;
    std::unique_ptr<Drag> startMove(const QPointF &place);
    void togglePoint(const QPointF &place);
    void addMarker(bool edits);
    /// Shows the outline of a clip that is dragged here from another track, and how the clips in its way
    /// would make room. An empty selection removes it.
    void setLanding(const QMSoundSelection &place);
    void copyClip(const QMClip &clip, QMDocumentSoundView &to, int64_t position);

    /// Returns the envelope that is shown, or null.
    std::shared_ptr<QMVolumeList> envelope() const;
    QPointF placeOf(const QMVolume &point) const;
    QMVolume volumeAt(const QPointF &point) const;
    QRectF lockRect(const QMGap &gap) const;
    void paintEnvelope(QPainter &painter, const QRect &exposed) const;
    void paintLocks(QPainter &painter) const;
    void paintLanding(QPainter &painter) const;
    void paintInvitation(QPainter &painter) const;

    const std::shared_ptr<QMTrack> _track;
    QMSoundDocument &_document;
    QMTrackContent _content; ///< the track's content, or a preview of it during a drag
    std::vector<std::shared_ptr<QMVolumeList>> _followed;
    int64_t _hoveredGap = -1; ///< the position at which the gap begins
    bool _hoversEnvelope = false;
    QMSoundSelection _landing; ///< on the timeline
};
