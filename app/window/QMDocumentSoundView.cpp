#include "app/window/QMDocumentSoundView.h"

#include "app/display/Looks.h"
#include "app/display/QMViewController.h"
#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/window/ClipMove.h"
#include "app/window/CurrentTrackCommands.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "framework/editor/QMVelmoraController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/desktop/ForeignWindows.h"
#include "platform/system/UserDefaults.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QPainterPath>
#include <cmath>

using platform::Notifications;
using platform::UserDefaults;

static constexpr double Reach = 4; ///< the distance within which the mouse grips something, in points

QMDocumentSoundView::QMDocumentSoundView(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document,
                                         QWidget *parent) :
    QMSoundView(parent), _track(track), _document(document), _content(track->content()) {
    using Self = QMDocumentSoundView;
    Notifications::observe(this, QMTrack::OffsetChanged, track, &Self::trackChanged);
    QMUndoableMutableDictionary::observe(this, "QMGapsList", track->metadata(), &Self::trackChanged);
    QMUndoableMutableDictionary::observe(this, "mute", track->metadata(), &Self::muteChanged);
    Notifications::observe(this, QMTrack::EnvelopesChanged, track, &Self::envelopesChanged);
    Notifications::observe(this, QMMarkerList::Changed, document.markers(), &Self::overlayChanged);
    followColours(this, {"QMVolumesColor"});
    for (const char *key : {"QMShowEnvelope", "QMShowVolumes", "QMShowMarkers"})
        UserDefaults::standard().observe(this, key, &Self::overlayChanged);
    connect(&document, &QMSoundDocument::currentTrackChanged, this, &Self::currentTrackChanged);
    followEnvelopes();
    setSound(track->sound());
    showTrack();
    showMute();
    currentTrackChanged();
}

QMDocumentSoundView::~QMDocumentSoundView() { endDrag(false); }

void QMDocumentSoundView::showTrack() { show(_track->content()); }

void QMDocumentSoundView::show(const QMTrackContent &content) {
    _content = content;
    showData(content.data, content.offset);
}

void QMDocumentSoundView::currentTrackChanged() { setActive(_document.currentTrack() == _track); }

void QMDocumentSoundView::showMute() { setMuted(_track->metadata()->value("mute").toBool()); }

void QMDocumentSoundView::followEnvelopes() {
    for (const auto &list : _followed)
        Notifications::ignore(this, QMVolumeList::Changed, list);
    _followed = _track->envelopes();
    for (const auto &list : _followed)
        Notifications::observe(this, QMVolumeList::Changed, list, &QMDocumentSoundView::envelopesChanged);
}

void QMDocumentSoundView::envelopesChanged(const platform::Notice &) {
    if (_followed != _track->envelopes())
        followEnvelopes();
    _content.envelopes = _track->content().envelopes;
    update();
}

bool QMDocumentSoundView::canEdit() const { return !_document.accessController()->beingAccessed(); }

/// Returns whether the track can be moved later. A document begins with its earliest track, so that one can't
/// if it is the only track at the beginning.
static bool canBeginLater(const QMTrack &track, const QMSoundDocument &document) {
    return track.offset() > 0 || std::ranges::any_of(document.tracks(), [&](const auto &other) {
               return other.get() != &track && other->offset() == 0;
           });
}

bool QMDocumentSoundView::canMoveClipAt(const QPointF &point) const {
    return _track->content().canMoveClip(frameAt(point.x()) - shift(), canBeginLater(*_track, _document));
}

// Selecting

/// Selects a range. If it begins outside of all clips, it is limited to the first clip that it reaches.
void QMDocumentSoundView::select(const QMSoundSelection &wanted, const QMSoundSelection &before) {
    QMSoundSelection range = wanted.shiftedBy(-shift()), from = before.shiftedBy(-shift());
    if (from.isEmpty() && _content.posInGap(from.start())) {
        std::vector<QMClip> reached = _content.clips();
        std::erase_if(reached, [&](const QMClip &clip) {
            return clip.end <= range.start() || range.end() <= clip.start;
        });
        if (!reached.empty()) {
            const bool forwards = range.start() == from.start();
            const int64_t edge = forwards ? reached.front().start : reached.back().end;
            forwards ? range.setStart(edge) : range.setEnd(edge);
            from = {edge, edge};
        }
    }
    selectInClip(_document, *_track, range, from);
}

void QMDocumentSoundView::selectClip(int64_t place) {
    const int64_t frame = place - shift();
    for (const QMClip &clip : _content.clips())
        if (clip.start <= frame && frame < clip.end)
            return sound()->setSelection({clip.start, clip.end});
}

/// Selects the part of a clip between two markers.
void QMDocumentSoundView::selectPart(int64_t place) {
    selectClip(place);
    QMSoundSelection part = sound()->selection().shiftedBy(shift());
    if (part.isEmpty())
        return;
    const QMMarkerList &markers = *_document.markers();
    if (const auto before = markers.markerBefore(place + 1); before && before->position > part.start())
        part.setStart(before->position);
    if (const auto after = markers.markerAfter(place); after && after->position < part.end())
        part.setEnd(after->position);
    sound()->setSelection(part.shiftedBy(-shift()));
}

/// Returns the positions of markers, of the edges of all clips, and of the stopped play head.
std::vector<int64_t> QMDocumentSoundView::catches() const {
    std::vector<int64_t> places;
    for (const QMMarker &marker : _document.markers()->markers())
        places.push_back(marker.position);
    for (const auto &track : _document.tracks()) {
        const QMTrackContent content = track->content();
        for (const QMClip &clip : content.clips())
            places.insert(places.end(), {clip.start + content.offset, clip.end + content.offset});
    }
    const QMDocumentPlayback &playback = _document.playback();
    if (!playback.isPlaying() && playback.position() != sound()->safeSelection().start())
        places.push_back(playback.position());
    return places;
}

QString QMDocumentSoundView::timeText(int64_t frames) const {
    return QMSoundUnitManager::stringForLength(frames, _document.rate(), _document.beats());
}

// Envelopes

std::shared_ptr<QMVolumeList> QMDocumentSoundView::envelope() const {
    const UserDefaults &defaults = UserDefaults::standard();
    const auto index = size_t(defaults.integer("QMShowEnvelope"));
    return defaults.boolean("QMShowVolumes") && index < _followed.size() ? _followed[index] : nullptr;
}

QPointF QMDocumentSoundView::placeOf(const QMVolume &point) const {
    const QMEnvelopeKind &kind = envelope()->kind();
    const double part = double(kind.max - point.volume) / double(kind.max - kind.min);
    return {posToScreen(double(point.position + shift())), part * (height() - 1) + 0.5};
}

QMVolume QMDocumentSoundView::volumeAt(const QPointF &point) const {
    const QMEnvelopeKind &kind = envelope()->kind();
    const double part = std::clamp((point.y() - 0.5) / (height() - 1), 0.0, 1.0);
    return {frameAt(point.x()) - shift(), float(kind.max - part * double(kind.max - kind.min))};
}

static bool isBefore(const QMVolume &point, int64_t frame) { return point.position < frame; }

/// Returns whether the envelope has points to drag. One that nobody has drawn yet is a mere line, so that a
/// drag at the end of a clip selects.
bool QMDocumentSoundView::hasKnobs() const {
    const auto list = envelope();
    if (!list)
        return false;
    const QMVolumeList::Points &points = _content.envelopes[size_t(list->type())].points;
    return points.size() > 2 * _content.clips().size() ||
           std::ranges::any_of(points,
                               [&](const QMVolume &point) { return point.volume != list->kind().standard; });
}

const QMVolume *QMDocumentSoundView::envelopePointAt(const QPointF &point) const {
    const auto list = envelope();
    if (!hasKnobs())
        return nullptr;
    const QMVolumeList::Points &points = _content.envelopes[size_t(list->type())].points;
    const int64_t first = frameAt(point.x() - Reach - 1) - shift();
    const int64_t last = frameAt(point.x() + Reach + 1) - shift();
    const QMVolume *nearest = nullptr;
    double distance = (Reach + 1) * (Reach + 1);
    for (auto each = std::lower_bound(points.begin(), points.end(), first, isBefore);
         each != points.end() && each->position <= last; ++each) {
        const QPointF way = placeOf(*each) - point;
        if (QPointF::dotProduct(way, way) > distance)
            continue;
        distance = QPointF::dotProduct(way, way);
        nearest = &*each;
    }
    return nearest;
}

bool QMDocumentSoundView::isOnEnvelope(const QPointF &point) const {
    const auto list = envelope();
    const int64_t frame = frameAt(point.x()) - shift();
    if (!list || frame < 0 || frame >= _content.data.length() || _content.frameInGap(frame))
        return false;
    return std::abs(placeOf({frame, list->volumeAt(frame)}).y() - point.y()) <= Reach;
}

/// Drags an envelope point between its neighbours. The change is heard at once.
class QMDocumentSoundView::EnvelopeDrag : public Drag {
public:
    EnvelopeDrag(QMDocumentSoundView &view, const QMVolume &point) :
        _view(view), _list(view.envelope()), _point(point), _first(point.position), _last(point.position) {
        if (!view._track->canMoveVolume(point))
            return;
        const QMVolumeList::Points points = _list->volumes();
        const auto own = std::lower_bound(points.begin(), points.end(), point.position, isBefore);
        _first = (own - 1)->position + 1; // the points at the ends of clips stay where they are
        _last = (own + 1)->position - 1;
    }

    void moveTo(const QPointF &place) override {
        QMVolume moved = _view.volumeAt(place);
        moved.position = std::clamp(moved.position, _first, _last);
        _list->replaceVolume(_point, moved);
        _point = moved;
        _view.showValue(place, text());
    }

private:
    QString text() const {
        if (_list->type() == QMEnvelopeKind::Panning) {
            const long part = std::lround(_point.volume * 200);
            return part == 0  ? tr("middle")
                   : part > 0 ? tr("%1 % left").arg(part)
                              : tr("%1 % right").arg(-part);
        }
        return gainText(double(_point.volume));
    }

    QMDocumentSoundView &_view;
    const std::shared_ptr<QMVolumeList> _list;
    QMVolume _point;
    int64_t _first, _last;
};

// Clips and gaps

const QMGap *QMDocumentSoundView::gapEndAt(const QPointF &point, Qt::KeyboardModifiers modifiers) const {
    for (const QMGap &gap : _content.gaps) {
        if (gap.locked)
            continue;
        const double start = posToScreen(double(gap.position + shift()));
        const double end = posToScreen(double(gap.end() + shift()));
        const bool isSplit = end - start < 2;
        if (isSplit ? modifiers & Qt::ControlModifier && std::abs(point.x() - end) <= Reach
                    : point.x() <= end && point.x() > std::max(end - 2 * Reach, start))
            return &gap;
    }
    return nullptr;
}

QRectF QMDocumentSoundView::lockRect(const QMGap &gap) const {
    const double start = posToScreen(double(gap.position + shift()));
    const double end = posToScreen(double(gap.end() + shift()));
    if (end - start < 40)
        return {};
    return {(start + end) / 2 - 8, height() / 2.0 - 9, 16, 18};
}

const QMGap *QMDocumentSoundView::lockAt(const QPointF &point) const {
    const auto gap = std::ranges::find_if(_content.gaps,
                                          [&](const QMGap &each) { return lockRect(each).contains(point); });
    return gap == _content.gaps.end() ? nullptr : &*gap;
}

/// Drags the end of a gap, together with all clips behind it.
class QMDocumentSoundView::GapDrag : public Drag {
public:
    GapDrag(QMDocumentSoundView &view, const QMGap &gap, const QPointF &pressed) :
        _view(view), _content(view._content), _gap(gap), _pressed(pressed), _length(gap.length) {}

    void moveTo(const QPointF &point) override {
        const int64_t way = _view.frameAt(point.x()) - _view.frameAt(_pressed.x());
        _length = std::max<int64_t>(0, _gap.length + way);
        QMTrackContent content = _content;
        content.resizeGap(_gap, _length);
        _view.show(content);
        _view.showValue(point, _view.timeText(_length));
    }
    void drop() override {
        if (_length != _gap.length)
            _view._track->resizeGap(_gap, _length);
        _view.showTrack();
    }
    void cancel() override { _view.showTrack(); }

private:
    QMDocumentSoundView &_view;
    const QMTrackContent _content;
    const QMGap _gap;
    const QPointF _pressed;
    int64_t _length;
};

/// Drags a clip within its track, or copies it into another one.
class QMDocumentSoundView::ClipDrag : public Drag {
public:
    ClipDrag(QMDocumentSoundView &view, const QPointF &pressed) :
        _view(view),
        _pressed(view.frameAt(pressed.x())),
        _move(view._content, _pressed - view.shift()),
        _start(_move.clip().start + view.shift()),
        _catches(view.catches()) {
        view.setCursor(Qt::ClosedHandCursor);
    }
    ~ClipDrag() override {
        showLanding(nullptr);
        _view.unsetCursor();
    }

    void moveTo(const QPointF &point) override {
        const int64_t way = caught(_view.frameAt(point.x()) - _pressed);
        QWidget *const under = _view.window()->childAt(_view.mapTo(_view.window(), point.toPoint()));
        auto *const other = dynamic_cast<QMDocumentSoundView *>(under);
        const bool isTarget = other && &other->_document == &_view._document && other != &_view;
        _copiedTo = std::max<int64_t>(0, _start + way);
        showLanding(isTarget ? other : nullptr);
        _distance = _target ? 0 : _move.possible(way);
        _view.setCursor(_target ? Qt::DragCopyCursor : Qt::ClosedHandCursor);
        _view.show(_move.moved(_distance));
        _view.showValue(point, _view.timeText(_target ? _copiedTo : _start + _distance));
    }
    void drop() override {
        if (_target)
            _view.copyClip(_move.clip(), *_target, _copiedTo);
        else
            _move.apply(*_view._track, _distance);
        _view.showTrack();
    }
    void cancel() override { _view.showTrack(); }

private:
    void showLanding(QMDocumentSoundView *target) {
        if (_target && _target != target)
            _target->setLanding({});
        _target = target;
        if (_target)
            _target->setLanding({_copiedTo, _copiedTo + _move.clip().length()});
    }

    /// Returns the distance to which the drag snaps: an end of the clip meets a place nearby. With Shift, the
    /// drag doesn't snap.
    int64_t caught(int64_t way) const {
        if (QGuiApplication::keyboardModifiers() & Qt::ShiftModifier)
            return way;
        std::optional<int64_t> nearest;
        for (const int64_t end : {_start, _start + _move.clip().length()})
            if (const auto place = _view.catchNear(_view.posToScreen(double(end + way)), _catches);
                place && (!nearest || std::abs(*place - end - way) < std::abs(*nearest - way)))
                nearest = *place - end;
        return nearest.value_or(way);
    }

    QMDocumentSoundView &_view;
    const int64_t _pressed; // on the timeline, as are all positions below
    const ClipMove _move;
    const int64_t _start;
    const std::vector<int64_t> _catches;
    int64_t _distance = 0;
    int64_t _copiedTo = 0;
    QPointer<QMDocumentSoundView> _target;
};

void QMDocumentSoundView::setLanding(const QMSoundSelection &place) {
    if (std::exchange(_landing, place) == place)
        return;
    QMTrackContent content = _track->content();
    const QMSoundSelection room = roomForClip(content, place.start() - content.offset, place.length());
    if (room.length() < place.length() && room.end() < content.data.length())
        content.replace(room, QMSoundData::silence(content.data.quality(), place.length()));
    show(content);
}

void QMDocumentSoundView::copyClip(const QMClip &clip, QMDocumentSoundView &to, int64_t position) {
    const QMTrackPiece piece = _track->copy({clip.start, clip.end}).value();
    to.sound()->setSelection(roomForClip(to._track->content(), position - to.shift(), clip.length()));
    _document.setCurrentTrack(to._track);
    const auto paste = [piece](const auto &track, const QMSoundSelection &range, QMProcessing &task) {
        return track->paste(range, piece, &task);
    };
    _document.editInBackground(to._track, tr("Paste"), paste);
}

// Mouse and keys

/// A mouse press with Ctrl: a click changes the envelope, and a drag moves the clip or the gap at that place.
class QMDocumentSoundView::ControlDrag : public Drag {
public:
    ControlDrag(QMDocumentSoundView &view, const QPointF &pressed) : _view(view), _pressed(pressed) {}

    void moveTo(const QPointF &point) override {
        if (!_hasMoved && (point - _pressed).manhattanLength() >= Reach) {
            _hasMoved = true;
            _drag = _view.startMove(_pressed);
        }
        if (_drag)
            _drag->moveTo(point);
    }
    void drop() override {
        if (_drag)
            _drag->drop();
        else if (!_hasMoved)
            _view.togglePoint(_pressed);
    }
    void cancel() override {
        if (_drag)
            _drag->cancel();
    }

private:
    QMDocumentSoundView &_view;
    const QPointF _pressed;
    bool _hasMoved = false;
    std::unique_ptr<Drag> _drag; // null if nothing at that place can be moved
};

void QMDocumentSoundView::togglePoint(const QPointF &place) {
    if (const QMVolume *point = envelopePointAt(place)) {
        if (_track->canMoveVolume(*point))
            envelope()->removeVolume(*point);
    } else if (isOnEnvelope(place)) {
        const int64_t frame = frameAt(place.x()) - shift();
        envelope()->addVolume({frame, envelope()->volumeAt(frame)});
    }
}

std::unique_ptr<QMSoundView::Drag> QMDocumentSoundView::startMove(const QPointF &place) {
    if (const QMGap *gap = gapEndAt(place, Qt::ControlModifier))
        return std::make_unique<GapDrag>(*this, *gap, place);
    return canMoveClipAt(place) ? std::make_unique<ClipDrag>(*this, place) : nullptr;
}

std::unique_ptr<QMSoundView::Drag> QMDocumentSoundView::startDrag(const QMouseEvent &event) {
    const QPointF place = event.position();
    if (!canEdit() || event.modifiers() & Qt::ShiftModifier)
        return QMSoundView::startDrag(event);
    if (event.modifiers() & Qt::ControlModifier)
        return std::make_unique<ControlDrag>(*this, place);
    if (const QMVolume *point = envelopePointAt(place))
        return std::make_unique<EnvelopeDrag>(*this, *point);
    if (const QMGap *gap = lockAt(place)) {
        _track->lockGap(*gap, !gap->locked);
        return nullptr;
    }
    if (const QMGap *gap = gapEndAt(place, event.modifiers()))
        return std::make_unique<GapDrag>(*this, *gap, place);
    return QMSoundView::startDrag(event);
}

QCursor QMDocumentSoundView::cursorAt(const QPointF &point, Qt::KeyboardModifiers modifiers) const {
    const bool control = modifiers & Qt::ControlModifier;
    if (!canEdit() || modifiers & Qt::ShiftModifier)
        return QMSoundView::cursorAt(point, modifiers);
    if (const QMVolume *volume = envelopePointAt(point))
        return control || _track->canMoveVolume(*volume) ? Qt::PointingHandCursor : Qt::SizeVerCursor;
    if ((control && isOnEnvelope(point)) || (!control && lockAt(point)))
        return Qt::PointingHandCursor;
    if (gapEndAt(point, modifiers))
        return Qt::SplitHCursor;
    if (control)
        return canMoveClipAt(point) ? Qt::OpenHandCursor : Qt::ForbiddenCursor;
    return QMSoundView::cursorAt(point, modifiers);
}

void QMDocumentSoundView::mousePressEvent(QMouseEvent *event) {
    _document.setCurrentTrack(_track);
    QMSoundView::mousePressEvent(event);
}

void QMDocumentSoundView::mouseMoveEvent(QMouseEvent *event) {
    QMSoundView::mouseMoveEvent(event);
    const int64_t frame = frameAt(event->position().x()) - shift();
    const auto gap = std::ranges::find_if(
        _content.gaps, [=](const QMGap &each) { return each.position <= frame && frame < each.end(); });
    followPointer(gap == _content.gaps.end() ? -1 : gap->position, isOnEnvelope(event->position()));
}

/// Highlights the object under the pointer that can be dragged.
void QMDocumentSoundView::followPointer(int64_t gap, bool onEnvelope) {
    const bool isOtherGap = std::exchange(_hoveredGap, gap) != gap;
    if (std::exchange(_hoversEnvelope, onEnvelope) != onEnvelope || isOtherGap)
        update();
}

void QMDocumentSoundView::leaveEvent(QEvent *event) {
    QMSoundView::leaveEvent(event);
    followPointer(-1, false);
}

/// Adds a marker at the play head or, without playback, at the insertion point. With `edits`, opens the
/// popover of that marker, or of the one that is already there.
void QMDocumentSoundView::addMarker(bool edits) {
    QMMarkerList &markers = *_document.markers();
    const QMDocumentPlayback &playback = _document.playback();
    const int64_t place = playback.isPlaying() ? playback.position() : sound()->safeSelection().start();
    const QMMarkerList::Markers there = markers.markersFrom(place, place);
    const QMMarker marker = there.empty() ? markers.markerAt(place) : there.front();
    if (edits && viewController())
        viewController()->editMarker(marker);
    else
        markers.addMarker(marker);
}

void QMDocumentSoundView::keyPressEvent(QKeyEvent *event) {
    const bool shift = event->modifiers() == Qt::ShiftModifier;
    if (!isDragging() && (shift || !event->modifiers()) && platform::latinKey(*event) == Qt::Key_M)
        return addMarker(!shift);
    QMSoundView::keyPressEvent(event);
}

// Drawing

void QMDocumentSoundView::paintOver(QPainter &painter, const QRect &exposed) {
    if (_document.length() == 0)
        paintInvitation(painter);
    if (UserDefaults::standard().boolean("QMShowMarkers"))
        paintMarkers(painter, *_document.markers(), *this, exposed);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    if (envelope())
        paintEnvelope(painter, exposed);
    paintLocks(painter);
    paintLanding(painter);
    painter.restore();
}

/// Explains in an empty document how to get sound.
void QMDocumentSoundView::paintInvitation(QPainter &painter) const {
    painter.fillRect(rect(), ground());
    if (!isActive())
        return;
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 1.3);
    painter.save();
    painter.setFont(large);
    painter.setPen(faintText(*this, 0.7F));
    painter.drawText(rect(), Qt::AlignCenter, tr("Record or paste a sound"));
    painter.restore();
}

void QMDocumentSoundView::paintLanding(QPainter &painter) const {
    if (_landing.isEmpty())
        return;
    const double left = columnAt(double(_landing.start())), right = columnAt(double(_landing.end()));
    const QRectF outline = QRectF(left, 0, std::max(3.0, right - left), height()).adjusted(1, 1, -1, -1);
    QColor colour = palette().color(QPalette::Highlight);
    painter.setPen(QPen(colour, 2));
    colour.setAlphaF(0.15F);
    painter.setBrush(colour);
    painter.drawRoundedRect(outline, 3, 3);
}

/// Returns a pen whose dashes keep their places, whichever part of the line is drawn. The drawn part begins
/// this many points from the start of the timeline.
static QPen dashed(const QColor &colour, double start) {
    constexpr double Dash = 6, Gap = 6;
    QPen pen(colour, 1, Qt::CustomDashLine, Qt::FlatCap);
    pen.setDashPattern({Dash, Gap});
    pen.setDashOffset(std::fmod(start, Dash + Gap));
    return pen;
}

void QMDocumentSoundView::paintEnvelope(QPainter &painter, const QRect &exposed) const {
    constexpr int Knob = 3;
    const QMSoundSelection visible(frameAt(exposed.left() - 2 * Knob) - shift() - 1,
                                   frameAt(exposed.right() + 2 * Knob) - shift() + 2);
    const QMTrackContent::Envelope &envelope = _content.envelopes[size_t(this->envelope()->type())];
    const QMVolumeList shown(envelope.kind, envelope.points);
    const QColor colour = QMVelmoraController::colorForKey("QMVolumesColor"), ground = this->ground();
    const bool hasKnobs = this->hasKnobs();
    for (const QMClip &clip : _content.clips()) {
        const int64_t from = std::max(clip.start, visible.start()), to = std::min(clip.end, visible.end());
        if (from >= to)
            continue;
        // A line that the user has drawn or is pointing at must be visible on a loud waveform, too.
        const QList<QPen> pens = hasKnobs || _hoversEnvelope
                                     ? QList<QPen>{{ground, 4}, {colour, 2}}
                                     : QList<QPen>{dashed(colour, double(from + shift()) / zoomLevel())};
        QPolygonF line;
        for (const QMVolume &point : shown.volumesWithEnds({from, to}))
            line << placeOf(point);
        if (!hasKnobs) // the line is horizontal, so it looks sharp if it fills one row of pixels
            for (QPointF &point : line)
                point.setY(std::floor(point.y()) + 0.5);
        painter.setBrush(Qt::NoBrush);
        for (const QPen &pen : pens) {
            painter.setPen(pen);
            painter.drawPolyline(line);
        }
    }
    if (!hasKnobs)
        return;
    painter.setPen(QPen(colour, 1.5));
    painter.setBrush(ground);
    const auto end = envelope.points.end();
    for (auto point = std::lower_bound(envelope.points.begin(), end, visible.start(), isBefore);
         point != end && point->position < visible.end(); ++point)
        painter.drawEllipse(placeOf(*point), Knob, Knob);
}

/// Draws locks at locked gaps, and an open lock at the gap under the pointer.
void QMDocumentSoundView::paintLocks(QPainter &painter) const {
    for (const QMGap &gap : _content.gaps) {
        const QRectF place = lockRect(gap);
        if (place.isNull() || (!gap.locked && gap.position != _hoveredGap))
            continue;
        const QColor colour = faintText(*this, gap.locked ? 0.65F : 0.3F);
        const QPointF middle(place.center().x(), place.top() + 6);
        QPainterPath bow(middle + QPointF(-3.5, 3));
        bow.lineTo(middle + QPointF(-3.5, 0));
        bow.arcTo(QRectF(middle - QPointF(3.5, 3.5), QSizeF(7, 7)), 180, gap.locked ? -180 : -130);
        if (gap.locked)
            bow.lineTo(middle + QPointF(3.5, 3));
        painter.setBrush(Qt::NoBrush);
        painter.setPen(QPen(colour, 1.6));
        painter.drawPath(bow);
        painter.setPen(Qt::NoPen);
        painter.setBrush(colour);
        painter.drawRoundedRect(QRectF(middle + QPointF(-5.5, 3), QSizeF(11, 8)), 1.5, 1.5);
    }
}

#include "moc_QMDocumentSoundView.cpp"
