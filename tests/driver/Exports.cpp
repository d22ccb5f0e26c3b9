#include "app/burning/QMBurningCommands.h"
#include "app/burning/QMBurningController.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/UserDefaults.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QDateTime>
#include <QFileInfo>

/// Carries out a command with the path for its file dialog.
static QString saveWith(const QString &command, Driver &driver, const QString &path) {
    // The times of files are less exact than the clock.
    const QDateTime before = QDateTime::currentDateTime().addMSecs(-10);
    Words line(command + ' ' + jsonText(QVariantMap{{"file", path}}));
    const QString shown = Lines::all()["do"].carryOut(driver, line);
    // The file wasn't written; an alert may have asked whether to replace it.
    if (QFileInfo(path).lastModified() < before)
        throw Refusal{"It was not written. " + driver.dialogs().lastAlert()};
    return shown;
}

static QString saveSelection(Driver &driver, Words &words) {
    return saveWith("saveSelectionAs:", driver, words.next("A path"));
}

static QString exportTrack(Driver &driver, Words &words) {
    return saveWith("exportTrack:", driver, words.next("A path"));
}

static QString split(Driver &driver, Words &words) {
    const QString folder = words.next("A folder");
    const QVariantMap settings = words.atEnd() ? QVariantMap() : words.json().toMap();
    for (auto setting = settings.begin(); setting != settings.end(); ++setting)
        platform::UserDefaults::standard().setValue(setting.key(), *setting);
    return saveWith("splitAccordingToMarkers:", driver, folder);
}

/// Doesn't need a drive.
static QString burnLayout(Driver &driver, Words &words) {
    const QString path = QFileInfo(words.next("A path")).absoluteFilePath();
    QVariantMap settings = QMBurningController::settingsFor(driver.document());
    if (!words.atEnd())
        settings.insert(words.json().toMap());
    const auto written = QMBurningCommands::writeLayout(driver.document().contents(), settings, path,
                                                        *QMTaskController::taskWithName("Layout"));
    if (!written)
        throw Refusal{written.error().text};
    return {};
}

static const Lines lines = {
    {"burn-layout PATH [{\"KEY\": VALUE}]",
     "Writes the table of contents of an audio CD, and its sound to PATH.wav. The keys are those of the\n"
     "form \"Burning\".",
     burnLayout},
    {"save-selection PATH", "Saves the selection in a file.", saveSelection},
    {"export-track PATH", "Saves the current track in a file.", exportTrack},
    {"split FOLDER [{\"KEY\": VALUE}]",
     "Saves each stretch between markers in a file. The keys are QMSplitFormat, QMAllMarkers,\n"
     "QMStartColor, QMEndColor and QMNameTracks.",
     split},
};
