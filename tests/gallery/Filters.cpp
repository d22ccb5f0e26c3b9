/*
 * Opens the dialogs of the equalizers and of noise removal with a chosen preset. The template
 * makes the action, takes its controller, gives it a track, runs it and puts in the settings last.
 * denoisingSettings() goes another way, by a command to a settings object.
 */
#include "tests/gallery/Filters.h"

#include "app/equalizers/DenoisingActions.h"
#include "app/equalizers/QMDenoisingCommands.h"
#include "app/equalizers/QMEqualizerAction.h"
#include "framework/effects/QMEffectController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/system/UserDefaults.h"

#include <QApplication>

/// With one of its presets, by its place.
template <class Action, auto... Arguments> static QWidget *dialog(int preset) {
    // The action is a temporary and gone after this line, while the dialog lives on.
    auto *dialog = static_cast<QMEffectController *>(Action(Arguments...).makeController());
    dialog->setTrack(QMTrack::trackForSound(QMSound::soundWithQuality(QMSoundQuality(32000, 2, 2))));
    dialog->runNonmodal();
    const QVariantList presets =
        platform::UserDefaults::standard().defaultValue(dialog->settingsName()).toList();
    // Presets count from 0, so 1 takes the second. The index has to lie within the list of
    // defaults.
    dialog->doSetSettings(presets[preset].toMap()["value"].toMap());
    return dialog;
}

QWidget *equalizer3() { return dialog<QMEqualizerAction, 3>(1); }
QWidget *equalizer5() { return dialog<QMEqualizerAction, 5>(2); }
QWidget *equalizer10() { return dialog<QMEqualizerAction, 10>(3); }
QWidget *recordEqualizer() { return dialog<QMEqualizerAction, QMEqualizerAction::Records>(1); }
QWidget *whiteNoise() { return dialog<QMDenoisingAction>(0); }
QWidget *multibandNoise() { return dialog<QMMultibandNoiseAction>(3); }
QWidget *frequencyBand() { return dialog<QMFrequencyBandAction>(1); }

QWidget *denoisingSettings() {
    // Static, because the command gets its address and the dialog stays open after the return.
    static QMDenoisingSettings settings;
    platform::perform({.command = "settings:"}, &settings);
    return QApplication::activeModalWidget();
}
