#include "app/repair/QMTrimCommands.h"

#include "app/document/QMSoundDocument.h"
#include "app/repair/QMTrimSilence.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/model/QMTrack.h"
#include "platform/system/UserDefaults.h"

static constexpr const char *SettingsKey = "QMTrimSettings";

const platform::CommandTable &QMTrimCommands::commands() const {
    static const auto table = platform::CommandTable().add("trimSilence:", &QMTrimCommands::trimSilence);
    return table;
}

/// Trimming the beginning would move the first clip away from the others.
bool QMTrimCommands::validate(platform::CommandItem &item) {
    return QMDocumentCommands::validate(item) && _document.currentTrack()->gaps().empty();
}

void QMTrimCommands::trimSilence() {
    const auto action = std::make_shared<QMTrimSilence>();
    QMSettingsDialog *dialog = action->makeController();
    dialog->doSetSettings(platform::UserDefaults::standard().value(SettingsKey).toMap());
    _document.ask(dialog, [action](QMSoundDocument &document, const QVariantMap &settings) {
        platform::UserDefaults::standard().setValue(SettingsKey, settings);
        if (!document.currentTrack())
            return;
        action->setSettings(settings);
        document.editInBackground(
            document.currentTrack(), action->taskName(),
            [=](const auto &track, const QMSoundSelection &selected, QMProcessing &task) {
                return action->applyTo(*track, selected, task);
            });
    });
}
