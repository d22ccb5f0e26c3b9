#include "app/document/EffectCommand.h"
#include "app/generators/QMAddSilence.h"
#include "app/generators/QMGeneratorAction.h"

#include <QMenu>

void loadGenerators() {
    const QString plug = "object:QMGeneratorPlug";
    QMenu *menu = EffectCommand::submenu(QMGeneratorAction::tr("Generators"), EffectCommand::Generators);
    const auto add = [&](const QString &command, const QString &className) {
        EffectCommand::add(
            {command, plug, "applyGenerator:settings:taskName:", menu, "generator settings name"},
            [=] { return std::make_shared<QMGeneratorAction>(className); });
    };
    add("waveform:", "QMWaveGenerator");
    add("complexWaveform:", "QMComplexWaveGenerator");
    menu->addSeparator();
    add("whiteNoise:", "QMWhiteGenerator");
    add("pinkNoise:", "QMPinkGenerator");
    add("brownNoise:", "QMBrownGenerator");
    EffectCommand::add({.name = "generateSilence:",
                        .target = plug,
                        .selector = "applySilenceToFront:",
                        .place = EffectCommand::Generators},
                       [] { return std::make_shared<QMGeneratorAction>(QString()); });
    QMBatchActionManager::sharedInstance().registerAction<QMAddSilence>();
}
