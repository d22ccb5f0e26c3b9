/*
 * Opens the action palette in two states: with recorded actions and favourites, or with neither.
 * Both functions go through the shared controller, whose content outlasts a window, so each of
 * them clears it first and then sets what it needs. The palette deletes itself on closing.
 */
#include "tests/gallery/Actions.h"

#include "app/actions/ActionPalette.h"
#include "framework/effects/QMActionController.h"

// The name is also the one argument, as the kind registered below takes a single QString.
static QMRecordedAction action(const QString &name) { return {name, "class:Gallery", "show:", {name}}; }

static QWidget *openPalette() {
    auto *palette = new ActionPalette;
    palette->setAttribute(Qt::WA_DeleteOnClose);
    palette->show();
    return palette;
}

QWidget *actionPalette() {
    auto &controller = QMActionController::sharedInstance();
    controller.registerKind(
        {"class:Gallery", "show:", {QMetaType::fromType<QString>()}, [](const auto &) {}});
    // Drops what earlier calls recorded, so that the four names below are the only recorded ones.
    controller.clear();
    QWidget *palette = openPalette();
    for (const char *name : {"Normalize to -1.0 dB", "Echo", "Amplify by 3.0 dB", "Fade In"})
        controller.record(action(name));
    controller.setFavourites({action("Loud enough for the radio"), action("Echo"),
                              action("Equalizer for the old microphone in the town hall"),
                              action("Reverse")});
    return palette;
}

QWidget *noActions() {
    auto &controller = QMActionController::sharedInstance();
    controller.clear();
    controller.setFavourites({});
    return openPalette();
}
