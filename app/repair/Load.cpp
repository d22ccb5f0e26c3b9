#include "app/document/EffectCommand.h"
#include "app/document/QMSoundDocument.h"
#include "app/repair/QMInterpolateAction.h"
#include "app/repair/QMRepairCentre.h"
#include "app/repair/QMTrimCommands.h"
#include "app/repair/QMTrimSilence.h"

using Channels = QMInterpolateAction::Channels;

static void add(const EffectCommand &command, Channels channels) {
    EffectCommand::add(command, [=] { return std::make_shared<QMInterpolateAction>(channels); });
}

void loadRepair() {
    const QString plug = "object:QMRepairController";
    add({.name = "interpolate:", .target = plug, .selector = "interpolate:", .place = EffectCommand::Repair},
        Channels::Selected);
    add({.name = "interpolateLeft:",
         .target = plug,
         .selector = "interpolateWithType:",
         .setting = "type",
         .place = EffectCommand::Nowhere},
        Channels::Left);
    add({.name = "interpolateRight:",
         .target = plug,
         .selector = "interpolateWithType:",
         .setting = "type",
         .place = EffectCommand::Nowhere},
        Channels::Right);

    QMSoundDocument::addCommands<QMTrimCommands>();
    QMBatchActionManager::sharedInstance().registerAction<QMTrimSilence>();
}

/// Creates the palette, which needs a desktop.
void loadRepairCentre() {
    static auto *centre = new QMRepairCentre; // exists as long as the program runs
    centre->addToMenu();
}
