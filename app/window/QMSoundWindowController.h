#pragma once

#include "app/display/QMStandardSoundWindowController.h"
#include "app/window/FocusAreas.h"
#include "app/window/QMNavigationDelegate.h"
#include "app/window/SoundKeys.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/events/Notifications.h"

#include <memory>
#include <vector>

class OverviewPane;
class QMMarkerView;
class QMMarkerViewController;
class QMScaleView;
class QMScrollView;
class QMScrubberController;
class QMSoundDocument;
class QMTrack;
class QMTrackListView;
class QMTrackView;
class ReadOuts;
class SoundToolBar;

/// The window of a sound document. It has the tracks, with the ruler and the markers above them, the overview
/// at the top, and read-outs and controls for playback at the lower edge.
class QMSoundWindowController : public QMStandardSoundWindowController, public QMNavigable {
    Q_OBJECT
public:
    explicit QMSoundWindowController(const std::shared_ptr<QMSoundDocument> &document);
    ~QMSoundWindowController() override;

    const std::shared_ptr<QMSoundDocument> &soundDocument() const { return _document; }
    const std::vector<QMTrackView *> &trackViews() const; ///< from top to bottom

    /// Gives the focus to the waveform of the current track.
    void makeCurrentTrackKey();
    const FocusAreas &focusAreas() const { return _focusAreas; }
    /// Does a command, which looks for its target from this window on. Returns false if it can't be done.
    bool perform(const QString &command);

    void moveToSelection() override;
    void editMarker(const QMMarker &marker) override;

    double logZoom() const override;
    void setLogZoom(double zoom) override;
    std::pair<double, double> logZoomRange() const override;
    double magnification() const override { return _magnification; }
    void setMagnification(double magnification) override;
    QString magnifyText() const override;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;
    platform::CommandTarget *nextTarget() const override;

protected:
    double levelFor(double zoom) const override;
    double anchor() const override;
    double anchorAt(double x) const override;
    bool isSelecting() const override;

    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void changeEvent(QEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    // Commands
    void jumpToSelection() { jumpTo(selection()); }
    void jumpToDocument();
    void jumpToPlaypos();
    void resetVerticalZoom() { setMagnification(0); }
    void toggleWholeView();
    void arrangeToolBar();
    void goFullScreen();
    void printDocument();
    void findMaximum();
    void shiftTrack();
    void extendToCrossing();
    void runMetadata();

    void buildViews();
    void followDocument();
    void showPlayHead();
    void settingChanged(const platform::Notice &) { showPlayHead(); }

    void addTrack(const std::shared_ptr<QMTrack> &track, int index);
    void removeTrack(const std::shared_ptr<QMTrack> &track);
    void moveTrack(const std::shared_ptr<QMTrack> &track, int index);
    void showChange();
    void showTitle();
    void showSelection();
    void showCurrentTrack();
    void showOverview(bool longEnough);
    void fitViews();
    QMSoundSelection selection() const; ///< of the current track, on the timeline
    bool isOutOfSight(const QMSoundSelection &range) const;
    void jumpTo(const QMSoundSelection &selection);
    void showPasted();
    void revealCurrentTrack();
    QList<QAction *> actionsFor(const QMMarker &marker);
    void showPopover(QMMarkerViewController &popover, const QMMarker &marker) const;
    void stepPopover(QMMarkerViewController &popover, const QMMarker &from, bool forwards);

    const std::shared_ptr<QMSoundDocument> _document;
    SoundKeys _keys;
    SoundToolBar *_toolBar;
    QWidget *_above; ///< the widgets above the tracks
    OverviewPane *_overview;
    QMMarkerView *_markerView;
    QMScaleView *_scaleView;
    QMScrollView *_scrollView;
    QMTrackListView *_tracks;
    QMScrubberController *const _scrubber;
    ReadOuts *const _readOuts;
    const FocusAreas _focusAreas;
    double _magnification = 0;
    bool _hasAskedForSize = false;
    bool _isEmpty = true; ///< the window will zoom to fit the first sound that the document gets
};
