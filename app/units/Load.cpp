/*
 * Makes effect units available in the menus, in batches and beside a track. loadUnits() sets up
 * all of these. The menu and the batch submenu are both filled by showUnits(), but the chosen unit
 * travels differently: as the tag of a command in the first, and as a map of settings in the
 * second.
 */
#include "app/document/EffectCommand.h"
#include "app/document/TrackPanel.h"
#include "app/units/EffectList.h"
#include "app/units/QMAURackAction.h"
#include "app/units/QMAUWrapper.h"
#include "app/units/QMAudioUnitsAction.h"
#include "app/units/QMEffectsArrayController.h"
#include "app/units/QMEffectsTableView.h"
#include "app/units/UnitMenu.h"

#include <QMenu>

static const QString Plug = "object:QMAudioUnitsPlug";

static void addCommands() {
    QMenu *menu = EffectCommand::submenu(QMAudioUnitsAction::tr("Effect Units"));
    EffectCommand::add<QMAURackAction>(
        {"rack:", Plug, "applyRackWithPresets:toTrack:", menu, "effects track"});
    menu->addSeparator();
    // The cast relies on the factory passed to the same add() call, which makes a
    // QMAudioUnitsAction. Change both together.
    const auto choose = [](QMStandardBatchAction &action, int tag) {
        static_cast<QMAudioUnitsAction &>(action).choose(tag);
    };
    EffectCommand::add({.name = "applyAU:",
                        .target = Plug,
                        .selector = "applyEffect:withPresets:toTrack:",
                        .setting = "identifier settings track",
                        .place = EffectCommand::Nowhere, // the menu has an entry for each unit instead
                        .choose = choose},
                       [] { return std::make_shared<QMAudioUnitsAction>(); });
    // All entries share the command "applyAU:" and differ in their tag, from which choose() finds
    // the unit.
    showUnits(menu, [](QMenu &submenu, const QString &title, const QMAudioUnitsHolder &unit) {
        platform::addCommand(&submenu, title + "...", "applyAU:", QMAudioUnitsAction::tagOf(unit));
    });
}

static void addBatchAction() {
    // Made just to ask for the title. The actions that do the work come from .make.
    const QMAudioUnitsAction sample;
    const auto fill = [](QMenu &menu) {
        showUnits(&menu, [](QMenu &submenu, const QString &title, const QMAudioUnitsHolder &unit) {
            // The data must stay a map of settings, because .make reads its choice with toMap().
            submenu.addAction(title)->setData(QMAudioUnitsAction::settingsFor(unit));
        });
    };
    QMBatchActionManager::sharedInstance().registerAction(
        {.title = sample.title(),
         .hasSettings = true,
         .make = [](const QVariant &choice) { return std::make_shared<QMAudioUnitsAction>(choice.toMap()); },
         .fillSubMenu = fill});
}

// The list needs the rack in its constructor, so the rack is created without a parent and handed
// to the list afterwards, which then deletes it. The caller has to take over the list.
static QWidget *trackPanel(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document) {
    auto *rack = new QMEffectsArrayController(track, document, nullptr);
    auto *list = new EffectList(rack);
    rack->setParent(list);
    QMEffectsTableView *table = &list->table();
    // The window is looked up at each request, because the list isn't placed in any window yet
    // when the panel is made.
    QObject::connect(table, &QMEffectsTableView::editRequested, rack,
                     [=] { rack->editEffects(table->selectedRows(), table->window()); });
    return list;
}

void loadUnits() {
    QMAUWrapper::addMaker();
    addCommands();
    addBatchAction();
    // Through this variable, a track's panel can be created by code that knows nothing of racks
    // and lists.
    makeTrackPanel = trackPanel;
}
