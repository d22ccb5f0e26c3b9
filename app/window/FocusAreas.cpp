#include "app/window/FocusAreas.h"

#include "app/document/QMSoundDocument.h"
#include "app/shell/QMPaletteDelegate.h"
#include "app/window/QMDocumentSoundView.h"
#include "app/window/QMSoundWindowController.h"
#include "app/window/QMTrackView.h"
#include "platform/desktop/TabKey.h"

#include <QLineEdit>
#include <QScrollArea>
#include <algorithm>

using platform::takesFocus;

static void focus(QWidget &control, bool forwards) {
    control.setFocus(forwards ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    for (QWidget *parent = control.parentWidget(); parent; parent = parent->parentWidget())
        if (auto *scrolled = qobject_cast<QScrollArea *>(parent))
            scrolled->ensureWidgetVisible(&control, 0, 0);
}

QMTrackView *FocusAreas::currentTrack() const {
    const auto &views = _window.trackViews();
    const auto view = std::ranges::find(views, _window.soundDocument()->currentTrack(), &QMTrackView::track);
    return view == views.end() ? nullptr : *view;
}

FocusAreas::Area FocusAreas::areaOf(const QWidget *control) const {
    const auto holds = [control](const QWidget *part) { return part && part->isAncestorOf(control); };
    const QMTrackView *track = currentTrack();
    if (std::ranges::any_of(_above, holds))
        return Above;
    if (holds(_below))
        return Below;
    if (std::ranges::find(_window.trackViews(), control, &QMTrackView::textView) !=
        _window.trackViews().end())
        return Names;
    if (!track || !holds(track))
        return None;
    return control == track->soundView() ? Sound : holds(track->panel()) ? Effects : Controls;
}

/// Returns the widget that gets the focus when the user enters an area, or null if there is none at the
/// moment.
QWidget *FocusAreas::entryOf(Area area) const {
    const QMTrackView *track = currentTrack();
    if (area == Names)
        return track ? track->textView() : nullptr;
    if (area == Effects)
        return track && track->panel() && track->panel()->isVisible() ? track->panel() : nullptr;
    const QWidget *start = &_window;
    for (QWidget *control = start->nextInFocusChain(); control != start;
         control = control->nextInFocusChain())
        if (takesFocus(*control) && areaOf(control) == area)
            return control;
    return nullptr;
}

void FocusAreas::focusNextArea(bool forwards) const {
    const Area here = areaOf(_window.focusWidget()), besidePalettes = forwards ? Effects : Below;
    const bool isInPalettes = !_window.isActiveWindow();
    int area = isInPalettes ? besidePalettes : here == None ? Sound : here;
    for (int i = 0; i < None; i++) {
        if (area == besidePalettes && !isInPalettes && QMPaletteDelegate::enterFirst(forwards))
            return;
        area = (area + (forwards ? 1 : None - 1)) % None;
        if (QWidget *control = entryOf(Area(area)))
            return focus(*control, forwards);
    }
}

/// Returns the next or the previous name. With a single track, returns its waveform.
QWidget *FocusAreas::nameBeside(const QWidget *name, bool forwards) const {
    const auto &views = _window.trackViews();
    const size_t count = views.size();
    if (count == 1 && takesFocus(*views.front()->soundView()))
        return views.front()->soundView();
    const auto own = size_t(std::ranges::find(views, name, &QMTrackView::textView) - views.begin());
    return views[(own + (forwards ? 1 : count - 1)) % count]->textView();
}

bool FocusAreas::goOn(bool forwards) const {
    QWidget *const here = _window.focusWidget(), *next = here;
    const Area area = areaOf(here);
    if (area == None)
        return false;
    if (area == Sound) // this area has only one widget
        return focusNextArea(forwards), true;
    if (area == Names)
        return focus(*nameBeside(here, forwards), forwards), true;
    do
        next = forwards ? next->nextInFocusChain() : next->previousInFocusChain();
    while (next != here && !(takesFocus(*next) && areaOf(next) == area));
    focus(*next, forwards);
    return true;
}
