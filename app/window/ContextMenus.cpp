#include "app/window/ContextMenus.h"

#include "app/display/QMScaleView.h"
#include "app/markers/QMMarkerView.h"
#include "app/shell/QMVelmoraApplication.h"
#include "app/window/QMDocumentSoundView.h"
#include "app/window/QMWholeSoundView.h"
#include "app/window/TrackBar.h"
#include "platform/desktop/Commands.h"

#include <QMenu>

QStringList commandsFor(const QWidget &part) {
    if (dynamic_cast<const QMDocumentSoundView *>(&part))
        return {"cut:",       "copy:",      "paste:",           "clear:",
                "",           "crop:",      "silence:",         "insertGap:",
                "",           "selectAll:", "jumpToSelection:", "",
                "addMarker:", "",           "saveSelectionAs:"};
    if (dynamic_cast<const TrackBar *>(&part))
        return {"duplicateTrack:", "deleteTrack:", "", "convertToMono:", "convertToStereo:", "splitTrack:",
                "mergeTrack:",     "shiftTrack:",  "", "flattenTrack:",  "exportTrack:"};
    if (dynamic_cast<const QMScaleView *>(&part))
        return {"goTo:",    "insertionToPlayHead:", "playHeadToInsertion:", "", "zoomIn:",
                "zoomOut:", "jumpToSelection:",     "jumpToDocument:"};
    if (dynamic_cast<const QMMarkerView *>(&part))
        return {"addMarker:", "generateMarkers:", "modifyMarkers:", "clearMarkersInSelection:",
                "clearAllMarkers:"};
    if (dynamic_cast<const QMWholeSoundView *>(&part))
        return {"jumpToSelection:", "jumpToDocument:", "moveToSelection:", "jumpToPlaypos:", "",
                "toggleWholeView:"};
    return {};
}

void openContextMenu(const QStringList &commands, const QPoint &place, const QList<QAction *> &added) {
    const MainMenu &menus = QMVelmoraApplication::sharedInstance().mainMenu();
    auto *menu = new QMenu;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (QAction *action : added) {
        action->setParent(menu);
        menu->addAction(action);
    }
    for (const QString &command : commands) {
        if (command.isEmpty())
            menu->addSeparator();
        else if (QAction *entry = menus.entryOf(command))
            menu->addAction(entry);
    }
    platform::askWhenOpened(menu);
    menu->popup(place);
}
