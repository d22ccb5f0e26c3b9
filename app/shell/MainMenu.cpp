#include "app/shell/MainMenu.h"

#include "platform/base/FourChars.h"
#include "platform/base/Text.h"
#include "platform/desktop/CommandAction.h"
#include "platform/system/Machine.h"
#include "platform/system/UserDefaults.h"

using platform::fourChars;

static constexpr quint32 HelpItems = fourChars("help");

/// A row of a menu.
struct MainMenu::Entry {
    enum Doer {
        FirstOnTheRoad,
        Application, ///< only the application, because other targets have a command of the same name
    };

    QString title = {}; ///< empty for a separator
    QString command = {};
    /// Several as "Ctrl++; Ctrl+=". Keys in brackets are only shown: the sound window handles them itself.
    QString keys = {};
    int tag = 0; ///< tells the command target which entry was chosen, or is the submenu's tag
    Doer doer = FirstOnTheRoad;
    std::vector<Entry> submenu = {};
    quint32 place = 0; ///< marks the place for entries that features add with this code
};

void MainMenu::addMenus() {
    const Entry line;
    const auto entriesFor = [](quint32 place) { return Entry{.place = place}; };

    addMenu(File, tr("&File"),
            {
                {tr("New"), "newDocument:", "Ctrl+N"},
                {tr("Open..."), "openDocument:", "Ctrl+O"},
                {.title = tr("Open Recent"),
                 .tag = OpenRecent,
                 .submenu = {{tr("Clear List"), "clearRecentDocuments:"}}},
                {tr("Import Raw Data..."), "importRawData:"},
                line,
                {tr("Save"), "saveDocument:", "Ctrl+S"},
                {tr("Save As..."), "saveDocumentAs:", "Ctrl+Shift+S"},
                {tr("Save a Copy..."), "saveDocumentTo:"},
                line,
                {tr("Save Selection As..."), "saveSelectionAs:", "Ctrl+Shift+E"},
                {tr("Export Track..."), "exportTrack:"},
                {tr("Export Raw Data..."), "exportRawData:"},
                line,
                platform::isSandboxed() ? line : Entry{tr("Add to Music Library"), "exportToLibrary:"},
                line,
                {tr("Information..."), "getInfos:", "Alt+Return"},
                {tr("Change Characteristics..."), "characteristics:"},
                {tr("Print..."), "printDocument:", "Ctrl+P"},
                {tr("Burn Audio CD..."), "burn:"},
                line,
                {tr("Close"), "performClose:", "Ctrl+W"},
                {tr("Quit"), "terminate:", "Ctrl+Q"},
            });
    addMenu(Edit, tr("&Edit"),
            {
                {tr("Undo"), "undo:", "Ctrl+Z"},
                {tr("Redo"), "redo:", "Ctrl+Shift+Z; Ctrl+Y"},
                line,
                {tr("Cu&t"), "cut:", "Ctrl+X"},
                {tr("Copy"), "copy:", "Ctrl+C"},
                {tr("Paste"), "paste:", "Ctrl+V"},
                {tr("Paste Over..."), "pasteOver:"},
                {tr("Paste to New Track"), "pasteToNew:", "Ctrl+Shift+V"},
                {tr("Cut to New Document"), "cutToNew:", "Ctrl+Shift+X"},
                {tr("Copy to New Document"), "copyToNew:", "Ctrl+Shift+C"},
                {tr("Copy Picture"), "copyPicture:"},
                line,
                {tr("Delete"), "clear:", "(Del)"},
                {tr("Delete in All Tracks"), "deleteAll:"},
                {tr("Crop"), "crop:", "Ctrl+T"},
                {tr("Silence"), "silence:", "(Shift+S)"},
                {tr("Trim Silence..."), "trimSilence:"},
                line,
                {tr("Select All"), "selectAll:", "Ctrl+A"},
                line,
                {tr("Preferences..."), "showWindow:", "Ctrl+,", 0, Entry::Application},
                entriesFor(fourChars("newp")),
            });
    addMenu(View, tr("&View"),
            {
                {tr("Zoom In"), "zoomIn:", "Ctrl++; Ctrl+="},
                {tr("Zoom Out"), "zoomOut:", "Ctrl+-"},
                {tr("Zoom to Selection"), "jumpToSelection:", "Ctrl+J"},
                {tr("Zoom to Whole Document"), "jumpToDocument:", "Ctrl+0"},
                {tr("Show Selection"), "moveToSelection:"},
                {tr("Show Play Position"), "jumpToPlaypos:"},
                {tr("Reset Vertical Zoom"), "resetVerticalZoom:", "Alt+0"},
                line,
                {tr("Show Whole Sound"), "toggleWholeView:"},
                {tr("Show Markers"), "toggleShowMarkers:"},
                {tr("Show Envelopes"), "toggleShowVolume:"},
                {tr("Volume Envelope"), "envelopeShowType:", "", 0},
                {tr("Panning Envelope"), "envelopeShowType:", "", 1},
                line,
                {tr("Show Button Strip"), "toggleShowStrip:"},
                {tr("Customize Toolbar..."), "runToolbarCustomizationPalette:"},
                {tr("Full Screen"), "goFullScreen:", "F11"},
            });
    addMenu(Selection, tr("&Selection"),
            {
                {tr("Go To..."), "goTo:", "Ctrl+G"},
                {tr("Extend To..."), "extendTo:", "Ctrl+Shift+G"},
                {tr("Extend to Zero Crossings"), "extendToCrossing:"},
                {tr("Map to All Tracks"), "mapToAll:"},
                line,
                {tr("Insertion Point to Play Head"), "insertionToPlayHead:", "Ctrl+I"},
                {tr("Play Head to Insertion Point"), "playHeadToInsertion:"},
                entriesFor(fourChars("news")),
            });
    addMenu(Track, tr("&Track"),
            {
                {tr("Add Track"), "newTrack:", "Ctrl+Shift+N"},
                {tr("Add Mono Track"), "newMonoTrack:"},
                {tr("Add Stereo Track"), "newStereoTrack:"},
                {tr("Duplicate Track"), "duplicateTrack:", "Ctrl+Shift+D"},
                {tr("Delete Track"), "deleteTrack:"},
                line,
                {tr("Convert to Mono"), "convertToMono:"},
                {tr("Convert to Stereo"), "convertToStereo:"},
                {tr("Split Track"), "splitTrack:"},
                {tr("Merge Tracks"), "mergeTrack:"},
                {tr("Shift Track..."), "shiftTrack:"},
                line,
                {tr("Split Clip"), "insertGap:", "Ctrl+B"},
                {tr("Merge with Previous Clip"), "mergeClip:", "", 0},
                {tr("Merge with Next Clip"), "mergeClip:", "", 1},
                {tr("Merge All Clips"), "mergeClip:", "", 2},
                line,
                {tr("Apply Envelopes"), "applyEnvelope:"},
                {tr("Clear Envelopes"), "clearEnvelope:"},
                {tr("Bounce Track"), "flattenTrack:"},
                {tr("Bounce Document"), "flatten:"},
                {tr("Bounce to New Document"), "flattenToNew:"},
            });
    addMenu(Markers, tr("&Markers"),
            {
                {tr("Add Marker"), "addMarker:", "Ctrl+M"},
                {tr("Generate Markers..."), "generateMarkers:"},
                {tr("Modify Markers..."), "modifyMarkers:"},
                {tr("Clear Markers in Selection"), "clearMarkersInSelection:"},
                {tr("Clear All Markers"), "clearAllMarkers:"},
                line,
                {tr("Import Markers..."), "importMarkers:"},
                {tr("Export Markers..."), "exportMarkers:"},
                {tr("Split According to Markers..."), "splitAccordingToMarkers:", "Ctrl+Shift+M"},
            });
    addMenu(Playback, tr("&Playback"),
            {
                {tr("Start / Stop Playback"), "togglePause:", "(Space)"},
                {tr("Play from Current Track"), "playFromCurrent:", "(Shift+Space)"},
                {tr("Fast Rewind"), "fastRewind:"},
                {tr("Fast Forward"), "fastForward:"},
                {tr("Loop Playback"), "toggleLoopPlayback:", "Ctrl+L"},
                line,
                {tr("Record..."), "recordSound:", "Ctrl+Shift+R"},
                {tr("Record to New Track..."), "recordSoundToTrack:"},
                {tr("Record to New File..."), "recordSoundToFile:", "Ctrl+Alt+R"},
            });
    addMenu(Effects, tr("Effe&cts"),
            {
                entriesFor(fourChars("newe")),
                line,
                entriesFor(fourChars("repa")),
                line,
                entriesFor(fourChars("newg")),
            });
    addMenu(Analysis, tr("&Analysis"),
            {
                {tr("Statistics"), "waveformStats:", "F8"},
                {tr("Find Maximum"), "findMax:"},
                {tr("Spectrum..."), "spectrum:", "F9"},
                {tr("Sonogram"), "sonogram:", "F7"},
                line,
                entriesFor(fourChars("newr")),
            });
    addMenu(Tools, tr("T&ools"),
            {
                {tr("New Batch Processor"), "newBatchProcessor:", "Ctrl+Shift+B"},
                {tr("Join Files..."), "joinFiles:", "Ctrl+Shift+J", 0, Entry::Application},
                {tr("Scheduler..."), "scheduler:"},
                line,
                {tr("Repeat Last Action"), "lastAction:", "Ctrl+R", 999, Entry::Application},
                line,
                entriesFor(fourChars("tool")),
                {tr("Activity"), "showActivity:"},
            });
    addMenu(Help, tr("&Help"),
            {
                {tr("Velmora Pro Help"), "showHelp:", "F1"},
                {tr("Check for Updates..."), "checkForUpdates:", "", 0, Entry::Application},
                entriesFor(HelpItems),
                line,
                {tr("About Velmora Pro"), "orderFrontStandardAboutPanel:"},
            });
}

MainMenu::MainMenu(platform::CommandTarget *application) : _application(application) {
    addMenus();
    addHelpItems();
}

void MainMenu::addMenu(Tag tag, const QString &title, const std::vector<Entry> &entries) {
    _bar.push_back(std::make_unique<QMenu>(title));
    fill(tag, _bar.back().get(), entries);
}

void MainMenu::fill(int tag, QMenu *menu, const std::vector<Entry> &entries) {
    _menus.insert(tag, menu);
    for (const Entry &entry : entries) {
        if (entry.place)
            (_places[entry.place] = menu->addAction(QString()))->setVisible(false);
        else if (!entry.submenu.empty())
            fill(entry.tag, menu->addMenu(entry.title), entry.submenu);
        else if (entry.title.isEmpty())
            menu->addSeparator();
        else
            addCommand(menu, entry);
    }
}

void MainMenu::addCommand(QMenu *menu, const Entry &entry) {
    const bool isShownOnly = entry.keys.startsWith('(');
    QString title = entry.title;
    if (isShownOnly)
        title += '\t' + QKeySequence(entry.keys.mid(1).chopped(1)).toString(QKeySequence::NativeText);
    QAction *action = platform::addCommand(menu, title, entry.command, entry.tag,
                                           entry.doer == Entry::Application ? _application : nullptr);
    if (!isShownOnly && !entry.keys.isEmpty())
        action->setShortcuts(QKeySequence::listFromString(entry.keys));
}

/// Adds entries from the settings to the Help menu. Their tag tells additionalHelp: which one was chosen.
void MainMenu::addHelpItems() {
    const QVariantList titles = platform::UserDefaults::standard().value("QMAdditionalHelpItems").toList();
    QMenu *help = menuForTag(Help);
    for (int index = 0; index < titles.size(); ++index) {
        const QString title = platform::asTitle(titles[index].toString());
        QAction *item = title == "--" ? help->addSeparator()
                                      : platform::addCommand(help, title, "additionalHelp:", index);
        help->insertAction(_places[HelpItems], item);
    }
}

void MainMenu::showIn(QWidget *barOrWindow) const {
    for (const auto &menu : _bar)
        barOrWindow->addAction(menu->menuAction());
}

QAction *MainMenu::createMenuItem(quint32 place, const QString &title, const QString &command,
                                  platform::CommandTarget *target) {
    QAction *next = _places.value(place);
    QMenu *menu = next ? static_cast<QMenu *>(next->parent()) : menuForTag(Tools);
    QAction *item =
        command.isEmpty() ? menu->addAction(title) : platform::addCommand(menu, title, command, 0, target);
    menu->removeAction(item);
    if (next)
        menu->insertAction(next, item);
    return item;
}

QAction *MainMenu::entryOf(const QString &command) const {
    for (int tag = File; tag <= Help; ++tag)
        if (const QMenu *menu = menuForTag(Tag(tag)))
            for (QAction *action : menu->actions())
                if (const auto *entry = dynamic_cast<platform::CommandAction *>(action);
                    entry && entry->item().command == command)
                    return action;
    return nullptr;
}

QString MainMenu::keyOf(const QString &command) const {
    const QAction *entry = entryOf(command);
    if (!entry)
        return {};
    const QString shown = entry->text().section('\t', 1);
    return shown.isEmpty() ? entry->shortcut().toString(QKeySequence::NativeText) : shown;
}
