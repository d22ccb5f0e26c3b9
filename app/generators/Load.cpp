#include "app/document/EffectCommand.h"
#include "app/generators/QMAddSilence.h"
#include "app/generators/QMGeneratorAction.h"
#include "platform/base/FourChars.h"

#include <QMenu>

static constexpr uint32_t Place = platform::fourChars("newg");

void loadGenerators() {
    const QString plug = "object:QMGeneratorPlug";
    QMenu *menu = EffectCommand::submenu(Place, QMGeneratorAction::tr("Generators"));
    const auto add = [&](const QString &command, const QString &className) {
        EffectCommand::add(
            {command, plug, "applyGenerator:settings:taskName:", 0, menu, "generator settings name"},
            [=] { return std::make_shared<QMGeneratorAction>(className); });
    };
    add("waveform:", "QMWaveGenerator");
    add("complexWaveform:", "QMComplexWaveGenerator");
    menu->addSeparator();
    add("whiteNoise:", "QMWhiteGenerator");
    add("pinkNoise:", "QMPinkGenerator");
    add("brownNoise:", "QMBrownGenerator");
    EffectCommand::add({"generateSilence:", plug, "applySilenceToFront:", Place},
                       [] { return std::make_shared<QMGeneratorAction>(QString()); });
    QMBatchActionManager::sharedInstance().registerAction<QMAddSilence>();
}
