#include "app/document/QMGoToCommands.h"

#include "app/document/QMSoundDocument.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <algorithm>

const platform::CommandTable &QMGoToCommands::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("goTo:", &QMGoToCommands::goTo)
                                  .add("extendTo:", &QMGoToCommands::extendTo);
    return table;
}

bool QMGoToCommands::validate(platform::CommandItem &) { return _document.currentTrack() != nullptr; }

void QMGoToCommands::goTo() {
    askForPlace(tr("Go To"),
                [](const QMSoundSelection &, int64_t place) { return QMSoundSelection(place, place); });
}

/// Moves the end of the selection that is nearer to the place.
void QMGoToCommands::extendTo() {
    askForPlace(tr("Extend To"), [](const QMSoundSelection &before, int64_t place) {
        return place <= before.center() ? QMSoundSelection(place, before.end())
                                        : QMSoundSelection(before.start(), place);
    });
}

/// Asks for a place on the timeline. It applies to the sound that was current when the dialog opened, even if
/// another one is by now.
void QMGoToCommands::askForPlace(const QString &title,
                                 QMSoundSelection (*selected)(const QMSoundSelection &, int64_t)) {
    const auto sound = _document.currentTrack()->sound();
    const QVariantMap here = {{"location", qint64(sound->safeSelection().start())}};
    auto *dialog = new QMSettingsDialog("GoToTimeWindow", "QMLocationSettings", here);
    dialog->doSetSettings(here);
    dialog->setWindowTitle(title);
    _document.ask(dialog, [=](QMSoundDocument &document, const QVariantMap &settings) {
        const int64_t place = std::clamp<int64_t>(settings["location"].toLongLong(), 0, document.length());
        sound->setSafeSelection(selected(sound->safeSelection(), place));
        Q_EMIT document.selectionWanted();
    });
}
