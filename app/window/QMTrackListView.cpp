/*
 * Keeps the track views in _views, from top to bottom, and turns drags over them into calls on the
 * document. Adding and moving change _views first, and arrange() then brings the layout into the
 * same order; a removed view leaves the layout when it is deleted. During a drag, a separator
 * marks the border where the track would go, and a drop asks the document to copy or move the
 * track without touching _views.
 */
#include "app/window/QMTrackListView.h"

#include "app/document/QMSoundDocument.h"
#include "app/window/DraggedTrack.h"
#include "app/window/QMTrackView.h"
#include "framework/controls/QMSeparatorView.h"

#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QVBoxLayout>
#include <algorithm>

QMTrackListView::QMTrackListView(QMSoundDocument &document, QWidget *parent) :
    QWidget(parent), _document(document), _separator(new QMSeparatorView(this)) {
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addStretch(); // fills the space below the tracks when all are collapsed
    _separator->hide();
    setAcceptDrops(true);
}

QMTrackView *QMTrackListView::viewForTrack(const std::shared_ptr<QMTrack> &track) const {
    const auto view = std::ranges::find(_views, track, &QMTrackView::track);
    return view == _views.end() ? nullptr : *view;
}

// Expects the layout to hold the views from item 0 on. With A, B, C in the layout and C, A, B in
// _views, only C is taken out and put back at 0, as the other two match after that.
void QMTrackListView::arrange() {
    auto *column = static_cast<QVBoxLayout *>(layout());
    for (size_t i = 0; i < _views.size(); i++) {
        if (const QLayoutItem *there = column->itemAt(int(i)); there && there->widget() == _views[i])
            continue;
        column->removeWidget(_views[i]);
        column->insertWidget(int(i), _views[i], 1);
    }
    // A new view lies above its older siblings and would cover the separator.
    _separator->raise();
}

QMTrackView *QMTrackListView::addTrack(const std::shared_ptr<QMTrack> &track, int index) {
    auto *view = new QMTrackView(track, _document, this);
    _views.insert(_views.begin() + index, view);
    arrange();
    return view;
}

void QMTrackListView::removeTrack(const std::shared_ptr<QMTrack> &track) {
    QMTrackView *view = viewForTrack(track);
    if (!view)
        return;
    // Out of _views at once, so that viewForTrack() and indexAt() pass over the view while it
    // waits for its deletion.
    std::erase(_views, view);
    view->hide();
    view->deleteLater(); // deleted later, because the call may come from the view itself
}

void QMTrackListView::moveTrack(const std::shared_ptr<QMTrack> &track, int index) {
    QMTrackView *view = viewForTrack(track);
    if (!view)
        return;
    std::erase(_views, view);
    _views.insert(_views.begin() + index, view);
    arrange();
}

// Counts the tracks whose middle is above y. With three tracks of height 100, y = 160 is past the
// middles at 50 and 150, which gives 2, the place before the third track.
int QMTrackListView::indexAt(double y) const {
    return int(std::ranges::count_if(
        _views, [=](const QMTrackView *view) { return view->y() + view->height() / 2.0 < y; }));
}

bool QMTrackListView::copies(const QDropEvent &event, const std::shared_ptr<QMTrack> &track) const {
    return _document.indexOf(track) < 0 || event.modifiers() & Qt::ControlModifier;
}

void QMTrackListView::dragEnterEvent(QDragEnterEvent *event) { dragMoveEvent(event); }

void QMTrackListView::dragMoveEvent(QDragMoveEvent *event) {
    const auto track = trackFromMime(*event->mimeData());
    if (!track)
        return event->ignore();
    event->setDropAction(copies(*event, track) ? Qt::CopyAction : Qt::MoveAction);
    event->accept();
    const auto index = size_t(indexAt(event->position().y()));
    const int border = index < _views.size() ? _views[index]->y() : _views.back()->geometry().bottom() + 1;
    const int thickness = _separator->sizeHint().height();
    _separator->setGeometry(0, std::clamp(border - thickness / 2, 0, height() - thickness), width(),
                            thickness);
    _separator->show();
}

void QMTrackListView::dragLeaveEvent(QDragLeaveEvent *) { _separator->hide(); }

void QMTrackListView::dropEvent(QDropEvent *event) {
    _separator->hide();
    const auto track = trackFromMime(*event->mimeData());
    if (!track)
        return event->ignore();
    event->acceptProposedAction();
    const int index = indexAt(event->position().y()), own = _document.indexOf(track);
    // When A of A, B, C is dropped between B and C, index is 2 and own is 0. Without A, that gap
    // is at 1, so 1 is passed on.
    if (copies(*event, track))
        _document.copyTrack(track, index);
    else
        _document.moveTrack(track, index > own ? index - 1 : index); // the track's own place becomes free
}
