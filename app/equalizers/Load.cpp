/*
 * Fills the menus for equalizers and noise reduction with commands. loadEqualizers passes each
 * equalizer to add(), which registers a menu command and returns a batch step with the same
 * numbers; the collected steps go to the batch manager at the end. loadDenoising adds commands
 * without batch steps. Sampling a noise is handled by QMDenoisingCommands, which is registered
 * with the documents, and the settings by an object that needs no document.
 */
#include "app/document/EffectCommand.h"
#include "app/document/QMSoundDocument.h"
#include "app/equalizers/DenoisingActions.h"
#include "app/equalizers/PhonoCurves.h"
#include "app/equalizers/QMDenoisingCommands.h"
#include "app/equalizers/QMEqualizerAction.h"

#include <QMenu>

using Batches = QMBatchActionManager;

/// Adds a command, and returns the action as a step for batches. `bands` and `curve` are those of
/// QMEqualizerAction.
static Batches::Action add(const EffectCommand &command, int bands, int curve = 0) {
    // Captures by value, so that the function stays valid after this call has returned.
    EffectCommand::add(command, [=] { return std::make_shared<QMEqualizerAction>(bands, curve); });
    return Batches::action<QMEqualizerAction>(bands, curve);
}

void loadEqualizers() {
    const QString plug = "object:QMEqualizerPlug", title = QMEqualizerAction::tr("Equalizers");
    QMenu *menu = EffectCommand::submenu(title);
    std::vector<Batches::Action> steps;
    // Must have the order of `curves`, since i indexes both: 2 pairs "iecPlayback:" with RIAAE. A
    // curve added there needs a name here, or phono[i] would read past the end.
    const char *const phono[] = {"riaaPlayback:", "riaaRecording:", "iecPlayback:", "iecRecording:"};
    for (int i = 0; i < int(curves.size()); i++)
        steps.push_back(
            add({phono[i], plug, "applyFilterWithName:tag:", menu, "name tag"}, QMEqualizerAction::Phono, i));
    menu->addSeparator();
    steps.push_back({});
    // The count alone identifies the layout in the action, so no layout may have the count of
    // QMEqualizerAction::Phono or Records.
    for (const QMBands &bands : QMBands::all())
        steps.push_back(
            add({QString("equalizer%1:").arg(bands.count), plug, "applyEqualizer:", menu}, bands.count));
    menu->addSeparator();
    steps.push_back({});
    steps.push_back(add({"lpFilters:", plug, "applyLpFilter:", menu}, QMEqualizerAction::Records));
    Batches::sharedInstance().registerAction({.title = title, .subActions = steps});
}

void loadDenoising() {
    const QString plug = "object:QMDenoisingPlug";
    QMSoundDocument::addCommands<QMDenoisingCommands>();
    QMenu *menu = EffectCommand::submenu(QMDenoisingCommands::tr("Denoising"), EffectCommand::Repair);
    platform::addCommand(menu, QMDenoisingCommands::tr("Sample Noise"), "sampleNoise:");
    EffectCommand::add({"suppressNoise:", {}, {}, menu},
                       [] { return std::make_shared<QMLearnedNoiseAction>(); });
    menu->addSeparator();
    EffectCommand::add<QMDenoisingAction>(
        {"suppressWhiteNoise:", plug, "suppressWhiteNoiseWithSettings:", menu});
    EffectCommand::add<QMMultibandNoiseAction>(
        {"multibandDenoise:", plug, "suppressMultibandNoise:withBands:", menu, "settings bands"});
    EffectCommand::add<QMFrequencyBandAction>(
        {"suppressFrequencyBand:", plug, "suppressfrequencyBandWithSettings:", menu});
    EffectCommand::add<QMOffsetAction>({"suppressDCOffset:", plug, "suppressDCOffset:", menu});
    menu->addSeparator();
    // Static, because the menu command needs this object after the function has returned.
    static QMDenoisingSettings settings;
    platform::addCommand(menu, QMDenoisingCommands::tr("Denoising Settings..."), "settings:", 0, &settings);
}
