#include "app/window/SoundToolBar.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/window/ContextMenus.h"
#include "app/window/PositionReadOut.h"
#include "app/window/SelectionField.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Commands.h"
#include "platform/system/UserDefaults.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QToolButton>
#include <algorithm>

static constexpr auto FlexibleSpace = "NSToolbarFlexibleSpaceItem";
static constexpr auto SecondFlexibleSpace = "NSToolbarFlexibleSpaceItem 2";
static constexpr auto Space = "NSToolbarSpaceItem";

struct SoundToolBar::Item {
    QString identifier, title;
    QString toolTip = {}, icon = {};
    QString command = {}; ///< none: it is more than a button
};

/// All that there is to choose from.
const std::vector<SoundToolBar::Item> &SoundToolBar::allItems() {
    static const std::vector<Item> items = {
        {"QMSoundDocumentSave", tr("Save"), tr("Saves this sound"), "save", "saveDocument:"},
        {"QMSoundDocumentPrint", tr("Print"), tr("Prints this sound"), "print", "printDocument:"},
        {"QMSoundDocumentInfos", tr("Infos"), tr("Information about this sound"), "info", "getInfos:"},
        {"QMPlaybackControl", tr("Playback Control")},
        {"QMFastRewind", tr("Fast Rewind"), tr("Moves playback head backwards"), "rewind"},
        {"QMSoundDocumentPlayPause", tr("Play / Stop"), tr("Starts playback"), "play", "togglePause:"},
        {"QMFastForward", tr("Fast Forward"), tr("Moves playback head forward"), "fast-forward"},
        {"QMSoundDocumentRecord", tr("Record"), tr("Record sound"), "record", "recordGeneric:"},
        {"QMSoundDocumentWholeSound", tr("Whole Sound"), tr("Shows / Hides whole sound"), "whole-sound",
         "toggleWholeView:"},
        {FlexibleSpace, tr("Flexible Space")},
        {SecondFlexibleSpace, tr("Flexible Space")},
        {Space, tr("Space")},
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
        {"QMToolbarSelection", tr("Selection")},
        {"QMToolbarSelectionStart", tr("Selection start")},
        {"QMToolbarSelectionEnd", tr("Selection end")},
        {"QMToolbarSelectionLength", tr("Selection length")},
        {"QMSoundDocumentPlayPos", tr("Playback Position")},
        {"QMZoomIn", tr("Zoom In"), tr("Zooms into the sound display"), "zoom-in", "zoomIn:"},
        {"QMZoomOut", tr("Zoom Out"), tr("Zooms out from the sound display"), "zoom-out", "zoomOut:"},
        {"QMWaveformStats", tr("Statistics"), tr("Shows statistics for the currently selected sound"),
         "statistics", "waveformStats:"},
        {"QMBurnDocument", tr("Burn"), tr("Burn sound to CD"), "burn", "burn:"},
        {"QMToolbarScheduler", tr("Scheduler"), tr("Shows planned recordings"), "scheduler", "scheduler:"},
    };
    return items;
}

platform::Arrangement SoundToolBar::arrangement() {
    platform::Arrangement arrangement = {.items = {"QMWaveformStats", "QMSoundDocumentWholeSound",
                                                   "QMAddTrack", "QMDeleteTrack", "QMSplitTrack",
                                                   "QMToolbarSplitClip", FlexibleSpace, "QMPlaybackControl",
                                                   "QMSoundDocumentRecord", SecondFlexibleSpace,
                                                   "QMSoundDocumentPlayPos", "QMSoundDocumentInfos"},
                                         .key = "QMSoundDocumentToolbar"};
    for (const Item &item : allItems())
        arrangement.choice.emplaceBack(item.identifier, item.title);
    return arrangement;
}

SoundToolBar::SoundToolBar(QMSoundDocument &document) : _document(document), _arrangement(arrangement()) {
    setWindowTitle(tr("Toolbar"));
    setMovable(false);
    setIconSize({20, 20});
    platform::UserDefaults::standard().observe(this, _arrangement.key, &SoundToolBar::follow);
    fill();
}

void SoundToolBar::arrange() { _arrangement.ask(window(), tr("Customize Toolbar")); }

void SoundToolBar::contextMenuEvent(QContextMenuEvent *event) {
    QMenu menu;
    menu.addAction(tr("Customize Toolbar..."), this, &SoundToolBar::arrange);
    menu.exec(event->globalPos());
}

void SoundToolBar::fill() {
    qDeleteAll(actions());
    for (const QString &identifier : _arrangement.current())
        add(identifier);
}

void SoundToolBar::add(const QString &identifier) {
    if (identifier == FlexibleSpace || identifier == SecondFlexibleSpace || identifier == Space) {
        addSpace(identifier != Space);
    } else if (identifier == "QMPlaybackControl") {
        addSkipButton("QMFastRewind");
        addPlayButton("QMSoundDocumentPlayPause");
        addSkipButton("QMFastForward");
    } else if (identifier == "QMFastRewind" || identifier == "QMFastForward") {
        addSkipButton(identifier);
    } else if (identifier == "QMSoundDocumentPlayPause") {
        addPlayButton(identifier);
    } else if (identifier == "QMSoundDocumentPlayPos") {
        addWidget(new PositionReadOut(_document.playback().controller()));
    } else if (identifier == "QMToolbarSelection") {
        addWidget(new SelectionField(_document, SelectionField::Start));
        addWidget(new SelectionField(_document, SelectionField::End));
    } else if (identifier == "QMToolbarSelectionStart") {
        addWidget(new SelectionField(_document, SelectionField::Start));
    } else if (identifier == "QMToolbarSelectionEnd") {
        addWidget(new SelectionField(_document, SelectionField::End));
    } else if (identifier == "QMToolbarSelectionLength") {
        addWidget(new SelectionField(_document, SelectionField::Length));
    } else {
        addButton(identifier);
    }
}

/// With the command's key.
static QString withKey(const QString &text, const QString &command) {
    const QString key = keyOf(command);
    return key.isEmpty() ? text : text + " (" + key + ')';
}

/// Null: an identifier from another time.
QAction *SoundToolBar::addButton(const QString &identifier) {
    const auto item = std::ranges::find(allItems(), identifier, &Item::identifier);
    if (item == allItems().end())
        return nullptr;
    QAction *button = item->command.isEmpty() ? addAction(item->title)
                                              : platform::addCommand(this, item->title, item->command);
    button->setToolTip(withKey(item->toolTip, item->command));
    button->setIcon(platform::tintedIcon(":/icons/" + item->icon + ".svg"));
    return button;
}

void SoundToolBar::addPlayButton(const QString &identifier) {
    QAction *button = addButton(identifier);
    const QMPlaybackController &playback = _document.playback().controller();
    const auto show = [button, &playback] {
        button->setIcon(playback.playImage());
        button->setToolTip(withKey(playback.playName(), "togglePause:"));
    };
    connect(&playback, &QMPlaybackController::playingChanged, button, show);
    show();
}

/// Goes on while it is held.
void SoundToolBar::addSkipButton(const QString &identifier) {
    QAction *action = addButton(identifier);
    connect(action, &QAction::triggered, &_document.playback().controller(),
            identifier == "QMFastForward" ? &QMPlaybackController::fastForward
                                          : &QMPlaybackController::fastRewind);
    auto *button = static_cast<QToolButton *>(widgetForAction(action));
    button->setAutoRepeat(true);
    button->setAutoRepeatDelay(100);
    button->setAutoRepeatInterval(100);
}

void SoundToolBar::addSpace(bool flexible) {
    auto *space = new QWidget;
    if (flexible)
        space->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    else
        space->setFixedWidth(16);
    addWidget(space);
}

#include "moc_SoundToolBar.cpp"
