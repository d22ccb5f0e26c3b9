/*
 * Joins the views of one document into a window and keeps them in step with it. The document's
 * signals, connected in followDocument, lead to methods that read its state and pass it to the
 * track views, ruler, markers, overview and scrubber. The base classes hold the length, zoom and
 * scroll position; showChange adapts these to the document. Positions are in frames and the zoom
 * is in frames per point. During construction, the views and the playback controller have to be in
 * place before tracks are added.
 */
#include "app/window/QMSoundWindowController.h"

#include "app/display/QMScaleView.h"
#include "app/display/QMScrollView.h"
#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMMetadataController.h"
#include "app/document/QMSoundDocument.h"
#include "app/markers/MarkerEditing.h"
#include "app/markers/QMMarkerView.h"
#include "app/markers/QMMarkerViewController.h"
#include "app/shell/FileDrops.h"
#include "app/shell/QMVelmoraApplication.h"
#include "app/window/ContextMenus.h"
#include "app/window/CurrentTrackCommands.h"
#include "app/window/OverviewPane.h"
#include "app/window/Printing.h"
#include "app/window/QMDocumentSoundView.h"
#include "app/window/QMScrubberController.h"
#include "app/window/QMTrackListView.h"
#include "app/window/QMTrackView.h"
#include "app/window/QMWholeSoundView.h"
#include "app/window/ReadOuts.h"
#include "app/window/SoundStrip.h"
#include "app/window/SoundToolBar.h"
#include "app/window/WindowPlace.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/base/Numbers.h"
#include "platform/system/UserDefaults.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QScrollBar>
#include <QShortcut>
#include <QTimer>
#include <QVBoxLayout>
#include <algorithm>
#include <cmath>

using platform::CommandTable;
using platform::UserDefaults;

static constexpr double Margin = QMWholeSoundView::Margin;
static constexpr double EmptySeconds = 60; ///< the length that a window without any sound shows

QMSoundWindowController::QMSoundWindowController(const std::shared_ptr<QMSoundDocument> &document) :
    QMStandardSoundWindowController(Margin),
    _document(document),
    _keys(*this),
    _toolBar(new SoundToolBar(*document)),
    _above(new QWidget),
    _overview(new OverviewPane),
    _markerView(new QMMarkerView),
    _scaleView(new QMScaleView),
    _scrollView(new QMScrollView),
    _tracks(new QMTrackListView(*document)),
    _scrubber(new QMScrubberController(*this, this)),
    _readOuts(new ReadOuts(*document)),
    _focusAreas(*this, {_toolBar, _above}, _readOuts) {
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(menuBar());
    openDroppedFiles(this);
    addToolBar(_toolBar);
    buildViews();
    followDocument();
    // Has to come before addTrack, which calls showPlayHead, and that asks the playback controller
    // for its position.
    setPlaybackController(&document->playback().controller());

    const auto &tracks = document->tracks();
    // The signal connected above reports tracks added from now on; those already in the document
    // are added here.
    for (size_t index = 0; index < tracks.size(); ++index)
        addTrack(tracks[index], int(index));
    showOverview(_overview->overview()->longEnough());
    showCurrentTrack();
    showTitle();
    showChange();
    addSoundStrip(*this, *_scrubber);
    placeDocumentWindow(*this, _overview->height());

    // Shortcuts take precedence over the keys of a focused button, but not over typing.
    for (const auto keys : {QKeyCombination(Qt::Key_Space), Qt::SHIFT | Qt::Key_Space}) {
        auto *space = new QShortcut(keys, this);
        // Holding the key down would otherwise trigger the action again and again.
        space->setAutoRepeat(false);
        connect(space, &QShortcut::activated, this,
                [this, shift = keys != QKeyCombination(Qt::Key_Space)] { _keys.space(shift); });
    }
}

/// Deletes the views first, because they use the document until they are deleted.
QMSoundWindowController::~QMSoundWindowController() { delete takeCentralWidget(); }

void QMSoundWindowController::buildViews() {
    setCentralWidget(new QWidget);
    auto *column = new QVBoxLayout(centralWidget());
    auto *above = new QVBoxLayout(_above);
    for (QVBoxLayout *layout : {column, above}) {
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(0);
    }
    above->addWidget(_overview);
    above->addWidget(_markerView);
    above->addWidget(_scaleView);
    column->addWidget(_above);
    // The stretch of 1 gives the tracks all the spare height; the other rows keep to what they
    // need.
    column->addWidget(_scrollView, 1);
    column->addWidget(scroller());
    column->addWidget(_readOuts);

    _scrollView->setWidget(_tracks);

    addView(_scaleView);
    addView(_markerView);
    _markerView->setController(this);
    _markerView->setMarkers(_document->markers());
    _overview->overview()->setController(this);
    _overview->overview()->setMarkers(_document->markers());
    connect(_overview->overview(), &QMWholeSoundView::longEnoughChanged, this,
            &QMSoundWindowController::showOverview);
    // The overview isn't added as a scrolled view. It is told about changes of the visible part
    // instead.
    connect(this, &QMScrollableController::viewChanged, _overview->overview(),
            &QMWholeSoundView::showVisiblePart);
    connect(_scrollView, &QMScrollView::resized, this, &QMSoundWindowController::fitViews);
    // Both the ruler and the scrubber move the player and not the views. These follow through
    // playHeadMoved, which calls showPlayHead. The controller is looked up at each move, so the
    // function keeps no pointer to it.
    const auto movePlayHead = [this](int64_t position) { playbackController()->setPlayerPos(position); };
    connect(_scaleView, &QMScaleView::playHeadMoved, this, movePlayHead);
    connect(_scrubber, &QMScrubberController::playHeadMoved, this, movePlayHead);
}

void QMSoundWindowController::followDocument() {
    // The document is shared and may outlive the window, so each connection below has the window
    // as its receiver and ends with it.
    const QMSoundDocument *document = _document.get();
    using Self = QMSoundWindowController;
    connect(document, &QMSoundDocument::trackAdded, this, &Self::addTrack);
    connect(document, &QMSoundDocument::trackRemoved, this, &Self::removeTrack);
    connect(document, &QMSoundDocument::trackMoved, this, &Self::moveTrack);
    connect(document, &QMSoundDocument::changed, this, &Self::showChange);
    connect(document, &QMSoundDocument::currentTrackChanged, this, &Self::showCurrentTrack);
    connect(document, &QMSoundDocument::selectionChanged, this, &Self::showSelection);
    connect(document, &QMSoundDocument::selectionWanted, this, &Self::moveToSelection);
    connect(document, &QMSoundDocument::pasted, this, &Self::showPasted);
    connect(document, &QMSoundDocument::nameChanged, this, &Self::showTitle);
    connect(document, &QMSoundDocument::editedChanged, this, &Self::showTitle);
    connect(this, &QMStandardSoundWindowController::playHeadMoved, this, &Self::showPlayHead);
    UserDefaults::standard().observe(this, "QMAlwaysShowPlayback", &Self::settingChanged);
}

platform::CommandTarget *QMSoundWindowController::nextTarget() const { return _document.get(); }

// Tracks

const std::vector<QMTrackView *> &QMSoundWindowController::trackViews() const {
    return _tracks->trackViews();
}

void QMSoundWindowController::addTrack(const std::shared_ptr<QMTrack> &track, int index) {
    const QMTrackView *trackView = _tracks->addTrack(track, index);
    connect(trackView, &QMTrackView::coveredChanged, this, &QMSoundWindowController::fitViews);
    QMDocumentSoundView *view = trackView->soundView();
    view->setViewController(this);
    // The view expects a factor, but the window keeps its logarithm: 0 gives a factor of 1.
    view->setMagnification(std::exp(_magnification));
    addView(view);
    _overview->overview()->addTrack(track, index);
    // The scrubber gets the whole list again, while the other views insert the one track at its
    // index.
    _scrubber->setTracks(_document->tracks());
    showPlayHead();
}

void QMSoundWindowController::removeTrack(const std::shared_ptr<QMTrack> &track) {
    _tracks->removeTrack(track);
    _overview->overview()->removeTrack(track);
    _scrubber->setTracks(_document->tracks());
    fitViews(); // the track's panel may have been open
}

void QMSoundWindowController::moveTrack(const std::shared_ptr<QMTrack> &track, int index) {
    _tracks->moveTrack(track, index);
    // The scrubber needn't be told, because it combines the tracks into one waveform, for which
    // their order doesn't matter.
    _overview->overview()->moveTrack(track, index);
}

/// Gives the focus to the current track, unless a name or a number is being typed or the focus is on one of
/// the track's own controls.
void QMSoundWindowController::showCurrentTrack() {
    // The selection belongs to the current track, so another track brings another selection.
    showSelection();
    const QWidget *focus = focusWidget(), *view = _tracks->viewForTrack(_document->currentTrack());
    // Widgets that take text accept input methods, which is how typing is recognised here. Without
    // any focus, the track gets it.
    if (!focus || !(focus->testAttribute(Qt::WA_InputMethodEnabled) || (view && view->isAncestorOf(focus))))
        makeCurrentTrackKey();
    // Deferred, because the track may be new.
    QTimer::singleShot(0, this, &QMSoundWindowController::revealCurrentTrack);
}

/// Scrolls to the current track, unless a part of it is visible: then it may be under the mouse.
void QMSoundWindowController::revealCurrentTrack() {
    QMTrackView *view = _tracks->viewForTrack(_document->currentTrack());
    if (!view)
        return;
    // A widget added to a visible parent stays hidden until it is shown, and a hidden one would
    // have an empty visible region below.
    view->show();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest); // gives the view its place
    if (view->visibleRegion().isEmpty())
        _scrollView->ensureWidgetVisible(view, 0, 0);
}

void QMSoundWindowController::makeCurrentTrackKey() {
    if (const QMTrackView *view = _tracks->viewForTrack(_document->currentTrack()))
        view->soundView()->setFocus();
}

// Following the document

void QMSoundWindowController::showTitle() {
    // Qt replaces the placeholder with its mark for unsaved changes, depending on
    // setWindowModified.
    setWindowTitle(_document->windowTitle() + "[*]");
    setWindowModified(_document->isEdited());
}

void QMSoundWindowController::showChange() {
    showTitle(); // a new document counts as edited once it has sound
    const double rate = _document->rate();
    const bool isEmpty = _document->length() == 0;
    // An empty document would leave nothing to show or scale, so it gets a length of 60 seconds:
    // 2646000 frames at a rate of 44100.
    const double length = isEmpty ? EmptySeconds * rate : double(_document->length());
    // Has to be compared before setRate below. At an unchanged rate the length differs because of
    // editing, and the view keeps its frames. A previous length of 0 can't be divided by.
    const bool stays = rate == _scaleView->rate() || this->length() == 0;
    // Converting from 44100 to 88200 turns 441000 frames into 882000. The growth is 2, so the left
    // edge and the frames per point double as well.
    const double growth = stays ? 1 : length / this->length();
    // Read before setLength, so that these are still the position and zoom that belong to the old
    // length.
    const double left = leftPos() * growth, zoom = zoomLevel() * growth;
    const float beats = _document->beats();
    _scaleView->setRate(rate);
    _scaleView->setBeats(beats);
    _markerView->setRate(rate);
    _markerView->setBeats(beats);
    _markerView->setEnd(length, Margin);
    setLength(length);
    // Stores the new state and compares the old one. When the first sound arrives or the last is
    // removed, the previous zoom has no use, and the whole length is fitted.
    if (std::exchange(_isEmpty, isEmpty) != isEmpty)
        fitToView();
    else if (growth != 1)
        scrollToZoom(left, zoom); // the same range of time stays visible
}

QMSoundSelection QMSoundWindowController::selection() const {
    const auto track = _document->currentTrack();
    // Without a current track this is a default selection, so callers needn't check for one.
    return track ? track->sound()->safeSelection() : QMSoundSelection();
}

void QMSoundWindowController::showSelection() {
    _scaleView->setSelection(selection());
    // Whether the play head is visible depends on where the selection starts.
    showPlayHead();
}

/// Hides the play head while it rests at the insertion point, so that the latter is visible.
void QMSoundWindowController::showPlayHead() {
    const int64_t position = playbackController()->playerPos();
    // Stopped at frame 500 with a selection that starts there, the play head is hidden; at frame
    // 501 it is shown. Playing, or the setting, shows it in any case.
    const bool shown = isPlaying() || position != selection().start() ||
                       UserDefaults::standard().boolean("QMAlwaysShowPlayback");
    // These three get the position even while the tracks hide their play head.
    _scaleView->setPlayHead(position);
    _overview->overview()->setPlayHead(position);
    _scrubber->setPlayHead(position);
    for (const QMTrackView *view : trackViews()) {
        view->soundView()->setShowPlay(shown);
        view->soundView()->setPlayHead(double(position));
    }
}

// Size

/// Makes the widgets above the tracks as wide as the tracks, which are beside a scroll bar. If a panel with
/// effects covers the waveform, the end of the sound can still be scrolled to the visible part.
void QMSoundWindowController::fitViews() {
    const int width = _scrollView->viewport()->width();
    // The viewport is narrower by the scroll bar: 800 against 785 points leaves a margin of 15 on
    // the right.
    _above->layout()->setContentsMargins(0, 0, _scrollView->width() - width, 0);
    // Needed because the surrounding layout is just being activated, and wouldn't do this again.
    _above->layout()->activate();
    // The widest panel counts for all the tracks, because they scroll together. With 785 points
    // and panels of 0 and 200, the view width is 585.
    int covered = 0;
    for (const QMTrackView *view : trackViews())
        covered = std::max(covered, view->covered());
    setViewWidth(width - covered);
}

/// Remembers the window's size only if the user has changed it, which takes many events. The first event
/// after the window has requested a size is ignored: it may be the desktop's answer, with a smaller size.
void QMSoundWindowController::resizeEvent(QResizeEvent *event) {
    QMStandardSoundWindowController::resizeEvent(event);
    // Events from the desktop are spontaneous, the window's own are not. An own event sets the
    // flag; the next spontaneous one finds it set, is skipped and clears it; the one after that is
    // remembered.
    const bool isOwn = !event->spontaneous(), mayBeAnswer = std::exchange(_hasAskedForSize, isOwn);
    // The overview's height is left out, because it comes and goes with the sound. The constructor
    // passes it to placeDocumentWindow separately.
    if (!isOwn && !mayBeAnswer && isVisible() && !isMaximized() && !isFullScreen())
        rememberDocumentSize({width(), height() - _overview->height()});
}

void QMSoundWindowController::changeEvent(QEvent *event) {
    QMStandardSoundWindowController::changeEvent(event);
    // Minimized and full screen windows are left out, because those states don't tell whether the
    // user wants the window maximized.
    if (event->type() == QEvent::WindowStateChange && isVisible() && !isMinimized() && !isFullScreen())
        rememberDocumentMaximized(isMaximized());
}

void QMSoundWindowController::showOverview(bool longEnough) {
    // A sound that isn't long enough has no overview, whatever the setting says.
    _overview->setShown(longEnough && !UserDefaults::standard().boolean("QMHideWholeSound"), false);
}

void QMSoundWindowController::toggleWholeView() {
    _overview->setShown(!_overview->isShown(), true);
    // Read after the switch, so that the new state is stored. The setting has the opposite sense:
    // it is true when the overview is hidden.
    UserDefaults::standard().setValue("QMHideWholeSound", !_overview->isShown());
}

// Flips just this one flag, so a maximized window is still maximized after leaving full screen.
void QMSoundWindowController::goFullScreen() { setWindowState(windowState() ^ Qt::WindowFullScreen); }

// Zooming and scrolling

double QMSoundWindowController::levelFor(double zoom) const {
    // At this zoom the sound fills half of the width between the margins: 1000000 frames on 1000
    // points give 2000. The lower bound of 1 keeps a very narrow window from dividing by zero or a
    // negative width.
    const double widest = 2 * length() / std::max(1.0, width() - 2 * Margin);
    // Short sounds may be zoomed out further than that, to 1000 frames per point. The base class
    // has the last word, including the limit for zooming in.
    return QMStandardSoundWindowController::levelFor(std::min(zoom, std::max(1000.0, widest)));
}

double QMSoundWindowController::anchor() const {
    const auto selected = double(selection().center());
    // While playback is in view, the selection doesn't serve as the anchor, even if it can be
    // seen.
    return !isPlayingInView() && isSeen(selected) ? selected : QMStandardSoundWindowController::anchor();
}

double QMSoundWindowController::anchorAt(double x) const {
    const auto selected = double(selection().center());
    // Unlike in anchor, the selection counts only if the setting asks for it, and playback makes
    // no difference.
    return UserDefaults::standard().boolean("QMZoomInsertion") && isSeen(selected)
               ? selected
               : QMStandardSoundWindowController::anchorAt(x);
}

bool QMSoundWindowController::isSelecting() const { return _document->playback().isSelecting(); }

double QMSoundWindowController::logZoom() const { return std::log(zoomLevel()); }
void QMSoundWindowController::setLogZoom(double zoom) { setZoomLevel(std::exp(zoom)); }

std::pair<double, double> QMSoundWindowController::logZoomRange() const {
    // levelFor limits what it is given, so asking for the extremes yields the closest and the
    // farthest zoom. The infinite wish is cut to a finite one before the base class sees it.
    return {std::log(levelFor(0)), std::log(levelFor(INFINITY))};
}

void QMSoundWindowController::setMagnification(double magnification) {
    // Kept and saved as a logarithm, while the views get the factor: 0 stands for 1, about 2.08
    // for 8, and the highest value, about 4.16, for 64.
    _magnification = std::clamp(magnification, 0.0, HighestMagnification);
    UserDefaults::standard().setValue("QMSoundViewMagnification", _magnification);
    for (const QMTrackView *view : trackViews())
        view->soundView()->setMagnification(std::exp(_magnification));
}

QString QMSoundWindowController::magnifyText() const {
    return platform::shownNumber(std::exp(_magnification), 1);
}

bool QMSoundWindowController::isOutOfSight(const QMSoundSelection &range) const {
    // Touching an edge isn't enough to be seen. With the left edge at 1000 and 500 frames on
    // display, the ranges 800 to 1000 and 1500 to 1600 are both out of sight.
    return double(range.end()) <= leftPos() || double(range.start()) >= leftPos() + display();
}

void QMSoundWindowController::moveToSelection() {
    const QMSoundSelection selected = selection();
    // A selection that is partly visible doesn't move the view. Otherwise its centre goes to the
    // middle, half a display right of the left edge.
    if (isOutOfSight(selected))
        scrollTo(double(selected.center()) - display() / 2);
}

/// Scrolls as little as possible to make a part of the pasted sound visible. If it is longer than the window,
/// zooms to show all of it.
void QMSoundWindowController::showPasted() {
    showChange(); // updates the length, which has grown
    // Relies on the pasted sound being the selection by now.
    const QMSoundSelection selected = selection();
    if (double(selected.length()) >= display())
        jumpTo(selected);
    else if (isOutOfSight(selected))
        scrollTo(double(selected.start()));
}

/// Zooms so that the selection fills the window, but not further than one frame per point.
void QMSoundWindowController::jumpTo(const QMSoundSelection &selection) {
    // Frames on display divided by frames per point give the width in points.
    const double width = std::max(60.0, display() / zoomLevel());
    const double zoom = double(selection.length()) / width;
    // With 800 points, 400 frames would need a zoom of 0.5, so the zoom becomes 1 and the
    // selection starts in the middle, at point 400. An empty selection takes this way too. For
    // 80000 frames the zoom is 100, and the start is one margin away from the left edge.
    if (zoom < 1)
        scrollToZoom(double(selection.start()) - std::floor(width / 2), 1);
    else
        scrollToZoom(double(selection.start()) - Margin * zoom, zoom);
}

void QMSoundWindowController::jumpToDocument() { jumpTo({0, _document->length()}); }

void QMSoundWindowController::jumpToPlaypos() {
    scrollTo(double(playbackController()->playerPos()) - display() / 2);
}

// The popover of a marker

void QMSoundWindowController::editMarker(const QMMarker &marker) {
    using Command = QMMarkerViewController::Command;
    // The function below needs the popover but has to exist before it, as the constructor takes
    // it. So both share a holder that is filled afterwards; its QPointer becomes null when the
    // popover is deleted.
    const auto popover = std::make_shared<QPointer<QMMarkerViewController>>();
    const QMMarkerList::Markers &markers = _document->markers()->markers();
    // A marker that isn't in the document's list yet is new, and the function remembers this
    // between its calls.
    const auto act = [this, popover, isNew = std::ranges::find(markers, marker) == markers.end()](
                         const QMMarker &before, const QMMarker &edited, Command command) mutable {
        if (command == Command::Confirm) {
            // The first confirmation adds a new marker and clears the flag, so that a second one
            // replaces that marker instead of adding it twice.
            if (std::exchange(isNew, false))
                addMarker(*_document->markers(), edited);
            else
                replaceMarker(*_document->markers(), before, edited);
        }
        // A new marker that was never confirmed isn't in the list, so there is nothing to delete.
        // Replacing a marker with nothing removes it.
        if (command == Command::Delete && !isNew)
            replaceMarker(*_document->markers(), before, {});
        if (command == Command::Previous || command == Command::Next)
            stepPopover(**popover, before, command == Command::Next);
    };
    const QMTimeBase timeBase = {_document->rate(), double(_document->beats())};
    *popover = new QMMarkerViewController(marker, timeBase, act, this);
    showPopover(**popover, marker);
}

void QMSoundWindowController::showPopover(QMMarkerViewController &popover, const QMMarker &marker) const {
    const QRect flag = _markerView->boundsForLocation(marker.position);
    // Only the corner needs converting to screen coordinates; the size is the same in both.
    popover.showAt({_markerView->mapToGlobal(flag.topLeft()), flag.size()});
}

/// Goes to another marker, and scrolls so that it appears in the place of this one.
void QMSoundWindowController::stepPopover(QMMarkerViewController &popover, const QMMarker &from,
                                          bool forwards) {
    const QMMarkerList &markers = *_document->markers();
    const auto marker = forwards ? markers.markerAfter(from.position) : markers.markerBefore(from.position);
    // Beyond the first or last marker there is a beep, and the popover stays with its marker.
    if (!marker)
        return QApplication::beep();
    popover.setMarker(*marker);
    // Shifts the view by the distance between the markers. With the left edge at 1000, going from
    // 1500 to 1800 moves it to 1300, so both markers are 500 frames from the edge.
    scrollTo(leftPos() + double(marker->position - from.position));
    // Has to follow the scrolling, because the popover is placed at the flag's present position on
    // the screen.
    showPopover(popover, *marker);
}

// Commands and keys

const CommandTable &QMSoundWindowController::commands() const {
    using Self = QMSoundWindowController;
    // Built at the first call and shared by all the windows. That works because it holds pointers
    // to methods and no window. The base class's commands come first.
    static const CommandTable table = CommandTable(QMStandardSoundWindowController::commands())
                                          .add("jumpToSelection:", &Self::jumpToSelection)
                                          .add("jumpToDocument:", &Self::jumpToDocument)
                                          .add("jumpToPlaypos:", &Self::jumpToPlaypos)
                                          .add("moveToSelection:", &Self::moveToSelection)
                                          .add("resetVerticalZoom:", &Self::resetVerticalZoom)
                                          .add("toggleWholeView:", &Self::toggleWholeView)
                                          .add("runToolbarCustomizationPalette:", &Self::arrangeToolBar)
                                          .add("goFullScreen:", &Self::goFullScreen)
                                          .add("printDocument:", &Self::printDocument)
                                          .add("findMax:", &Self::findMaximum)
                                          .add("shiftTrack:", &Self::shiftTrack)
                                          .add("extendToCrossing:", &Self::extendToCrossing)
                                          .add("getInfos:", &Self::runMetadata);
    return table;
}

bool QMSoundWindowController::validate(platform::CommandItem &item) {
    // Sets the check mark without returning; the command then passes the other tests and ends up
    // enabled.
    if (item.command == "goFullScreen:")
        item.checked = isFullScreen();
    if (item.command == "shiftTrack:")
        return trackViews().size() > 1;
    if (item.command == "jumpToSelection:")
        return !selection().isEmpty();
    // There may be no current track, so this is tested before its sound is used.
    const bool hasSound = _document->currentTrack() && _document->currentTrack()->sound()->length() > 0;
    if (item.command == "extendToCrossing:")
        return hasSound;
    if (item.command == "findMax:") {
        // One command has two uses: without a selection it looks for clipping, with one for the
        // maximum. The title has to say which.
        item.title = selection().isEmpty() ? tr("Find Next Clipped Sample") : tr("Find Maximum");
        return hasSound;
    }
    if (item.command != "toggleWholeView:")
        return true;
    item.title = _overview->isShown() ? tr("Hide Whole Sound") : tr("Show Whole Sound");
    // The menu can switch the overview even for a short sound; elsewhere, such as in a tool bar,
    // the sound has to be long enough.
    return item.inMenu || _overview->overview()->longEnough();
}

void QMSoundWindowController::findMaximum() { findMaximumIn(_document); }
void QMSoundWindowController::shiftTrack() { askToShiftTrack(*_document); }
// Needs a current track. validate enables the command only if there is one and it has sound.
void QMSoundWindowController::extendToCrossing() { extendToCrossings(*_document->currentTrack()->sound()); }
void QMSoundWindowController::runMetadata() { QMMetadataController::runMetadata(_document); }

void QMSoundWindowController::printDocument() { askToPrint(*_tracks, _document->displayName()); }

void QMSoundWindowController::arrangeToolBar() { _toolBar->arrange(); }

bool QMSoundWindowController::perform(const QString &command) {
    return platform::perform({.command = command, .inMenu = false}, this) == platform::CommandState::Enabled;
}

/// Opens the menu of the part under the pointer or, after the menu key, of the part with the focus.
void QMSoundWindowController::contextMenuEvent(QContextMenuEvent *event) {
    const bool byKey = event->reason() == QContextMenuEvent::Keyboard;
    const QWidget *part = byKey ? focusWidget() : childAt(event->pos());
    // The innermost widget often has no menu of its own, so the search climbs to the nearest
    // parent with commands. If it runs out of parents, the event is ignored and Qt can offer it
    // elsewhere.
    while (part && commandsFor(*part).isEmpty())
        part = part->parentWidget();
    if (!part)
        return event->ignore();
    // Only the marker view can have a marker under the pointer; its actions are added to the
    // commands of the part.
    const auto marker = part == _markerView
                            ? _markerView->markerUnder(_markerView->mapFromGlobal(event->globalPos()))
                            : std::nullopt;
    openContextMenu(commandsFor(*part), event->globalPos(),
                    marker ? actionsFor(*marker) : QList<QAction *>());
}

QList<QAction *> QMSoundWindowController::actionsFor(const QMMarker &marker) {
    auto *edit = new QAction(tr("Edit Marker..."));
    // The marker is captured by value, because the action may be triggered after the caller's
    // marker is gone.
    connect(edit, &QAction::triggered, this, [this, marker] { editMarker(marker); });
    auto *remove = new QAction(tr("Delete Marker"));
    connect(remove, &QAction::triggered, this,
            [this, marker] { replaceMarker(*_document->markers(), marker, {}); });
    auto *line = new QAction;
    line->setSeparator(true);
    return {edit, remove, line};
}

void QMSoundWindowController::keyPressEvent(QKeyEvent *event) {
    if (!_keys.press(*event))
        QMStandardSoundWindowController::keyPressEvent(event);
}

/// From a waveform, the focus can only go backwards, because the Tab key plays there.
bool QMSoundWindowController::focusNextPrevChild(bool next) {
    // When this returns false, Qt passes the Tab key on to keyPressEvent, where it can control
    // playback.
    if (next && dynamic_cast<QMSoundView *>(focusWidget()))
        return false;
    // The window's own order of areas comes first; Qt's order is used where that has nowhere to
    // go.
    return _focusAreas.goOn(next) || QMStandardSoundWindowController::focusNextPrevChild(next);
}

#include "moc_QMSoundWindowController.cpp"
