#include "app/window/SoundToolBar.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/window/PositionReadOut.h"
#include "app/window/SelectionField.h"
#include "framework/controls/QMPopUpButton.h"
#include "platform/desktop/Commands.h"

#include <QMenu>
#include <QToolButton>

using Add = std::function<void(ArrangedToolBar &)>;

/// Returns a button that repeats its action while it is held.
static Add skipButton(const QString &identifier, const QMPlaybackController &playback,
                      void (QMPlaybackController::*skip)()) {
    return [=, &playback](ArrangedToolBar &bar) {
        QAction *action = bar.addButton(identifier);
        QObject::connect(action, &QAction::triggered, &playback, skip);
        auto *button = static_cast<QToolButton *>(bar.widgetForAction(action));
        button->setAutoRepeat(true);
        button->setAutoRepeatDelay(100);
        button->setAutoRepeatInterval(100);
    };
}

/// Adds a button that records in the same way as last time. Its menu offers the other ways.
static void addRecordButton(ArrangedToolBar &bar) {
    auto *button = new QMPopUpButton;
    QAction *record = bar.addButton("QMSoundDocumentRecord");
    bar.removeAction(record);
    record->setParent(button);
    button->setDefaultAction(record);
    button->setIconSize(bar.iconSize());
    auto *menu = new QMenu(button);
    int type = 0;
    for (const QString &title : {SoundToolBar::tr("Record..."), SoundToolBar::tr("Record to New Track..."),
                                 SoundToolBar::tr("Record to New File...")})
        platform::addCommand(menu, title, "recordGeneric:", ++type);
    button->setMenu(menu);
    bar.addWidget(button)->setText(record->text());
}

/// Returns all items from which the user can choose.
std::vector<ArrangedToolBar::Item> SoundToolBar::itemsFor(QMSoundDocument &document) {
    QMPlaybackController &playback = document.playback().controller();
    const auto fields = [&document](const std::vector<SelectionField::Part> &parts) {
        return [&document, parts](ArrangedToolBar &bar) {
            for (const SelectionField::Part part : parts)
                bar.addWidget(new SelectionField(document, part));
        };
    };
    return {
        {"QMSoundDocumentSave", tr("Save"), tr("Saves this sound"), "save", "saveDocument:"},
        {"QMSoundDocumentPrint", tr("Print"), tr("Prints this sound"), "print", "printDocument:"},
        {"QMSoundDocumentInfos", tr("Information"), tr("Information about this sound"), "info", "getInfos:"},
        {.identifier = "QMPlaybackControl",
         .title = tr("Playback Control"),
         .add =
             [](ArrangedToolBar &bar) {
                 for (const char *part : {"QMFastRewind", "QMSoundDocumentPlayPause", "QMFastForward"})
                     bar.add(part);
             }},
        {"QMFastRewind",
         tr("Fast Rewind"),
         tr("Moves playback head backwards"),
         "rewind",
         {},
         skipButton("QMFastRewind", playback, &QMPlaybackController::fastRewind)},
        {"QMSoundDocumentPlayPause", tr("Play / Stop"), tr("Starts playback"), "play", "togglePause:",
         [&playback](ArrangedToolBar &bar) { bar.addPlayButton("QMSoundDocumentPlayPause", playback); }},
        {"QMFastForward",
         tr("Fast Forward"),
         tr("Moves playback head forward"),
         "fast-forward",
         {},
         skipButton("QMFastForward", playback, &QMPlaybackController::fastForward)},
        {"QMSoundDocumentRecord", tr("Record"), tr("Record sound"), "record",
         "recordGeneric:", [](ArrangedToolBar &bar) { addRecordButton(bar); }},
        {"QMSoundDocumentWholeSound", tr("Whole Sound"), tr("Shows / Hides whole sound"), "whole-sound",
         "toggleWholeView:"},
        {"QMAddTrack", tr("Add Track"), tr("Adds an empty track"), "add-track", "newTrack:"},
        {"QMDeleteTrack", tr("Delete Track"), tr("Deletes the current track"), "delete-track",
         "deleteTrack:"},
        {"QMSplitTrack", tr("Split Track"), tr("Splits a stereo track into mono tracks"), "split-track",
         "splitTrack:"},
        {"QMToolbarSplitClip", tr("Split Clip"), tr("Splits the clip at the insertion point"), "split-clip",
         "insertGap:"},
        {"QMSoundDocumentFadeIn", tr("Fade In"), tr("Fade In"), "fade-in", "fadeIn:"},
        {"QMSoundDocumentFadeOut", tr("Fade Out"), tr("Fade Out"), "fade-out", "fadeOut:"},
        {"QMSoundDocumentAddMarker", tr("Add Marker"), tr("Add Marker"), "add-marker", "addMarker:"},
        {.identifier = "QMToolbarSelection",
         .title = tr("Selection"),
         .add = fields({SelectionField::Start, SelectionField::End})},
        {.identifier = "QMToolbarSelectionStart",
         .title = tr("Selection start"),
         .add = fields({SelectionField::Start})},
        {.identifier = "QMToolbarSelectionEnd",
         .title = tr("Selection end"),
         .add = fields({SelectionField::End})},
        {.identifier = "QMToolbarSelectionLength",
         .title = tr("Selection length"),
         .add = fields({SelectionField::Length})},
        {.identifier = "QMSoundDocumentPlayPos",
         .title = tr("Playback Position"),
         .add = [&playback](ArrangedToolBar &bar) { bar.addWidget(new PositionReadOut(playback)); }},
        {"QMZoomIn", tr("Zoom In"), tr("Zooms into the sound display"), "zoom-in", "zoomIn:"},
        {"QMZoomOut", tr("Zoom Out"), tr("Zooms out from the sound display"), "zoom-out", "zoomOut:"},
        {"QMWaveformStats", tr("Statistics"), tr("Shows statistics for the currently selected sound"),
         "statistics", "waveformStats:"},
        {"QMBurnDocument", tr("Burn"), tr("Burn sound to CD"), "burn", "burn:"},
        {"QMToolbarScheduler", tr("Scheduler"), tr("Shows planned recordings"), "scheduler", "scheduler:"},
    };
}

SoundToolBar::SoundToolBar(QMSoundDocument &document) :
    ArrangedToolBar("QMSoundDocumentToolbar",
                    {"QMWaveformStats", "QMSoundDocumentWholeSound", "QMAddTrack", "QMDeleteTrack",
                     "QMSplitTrack", "QMToolbarSplitClip", FlexibleSpace, "QMPlaybackControl",
                     "QMSoundDocumentRecord", SecondFlexibleSpace, "QMSoundDocumentPlayPos",
                     "QMSoundDocumentInfos"},
                    itemsFor(document)) {}

#include "moc_SoundToolBar.cpp"
