#include "app/burning/QMBurningCommands.h"

#include "app/burning/DiscSource.h"
#include "app/burning/QMBurningController.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackVolumeReader.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMTaskSplitter.h"
#include "framework/sources/QMAudioConverter.h"
#include "platform/base/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"

#include <QTemporaryDir>

using platform::Result;

const platform::CommandTable &QMBurningCommands::commands() const {
    static const auto table = platform::CommandTable().add("burn:", &QMBurningCommands::burn);
    return table;
}

Result<> QMBurningCommands::writeLayout(const SoundContents &contents, const QVariantMap &settings,
                                        const QString &path, QMProcessing &task) {
    const DiscLayout layout = DiscLayout::of(contents, settings);
    const auto &track = contents.tracks.front();
    const auto heard = std::make_shared<QMTrackVolumeReader>(
        track, QMSoundSelection(0, track->offset() + track->sound()->length()),
        track->sound()->quality().channels(), QMTrackVolumeReader::Envelopes);
    const auto input = QMAudioConverter::convertedTo(
        platform::StreamDescription::interleaved(DiscLayout::Rate, 2, 16), heard);
    const QString soundFile = path + ".wav";
    const auto wave = QMSoundFormatManager::sharedInstance().formatForName("WAVE");
    if (Result<> written = wave->writer()->writeSource(std::make_shared<DiscSource>(layout.tracks, input),
                                                       soundFile, {{"QMBitdepth", 16}}, task);
        !written)
        return written;
    return platform::writeFile(path, layout.contents(soundFile));
}

void QMBurningCommands::burn() {
    const auto refuse = [this](const QString &why) {
        QMErrorPresenter::showMessage(tr("This document cannot be burned to CD"), why, _document.window());
    };
    if (_document.length() == 0)
        return refuse(tr("It appears to be empty."));
    if (_document.tracks().size() != 1)
        return refuse(tr("Please flatten it first to a single track."));
    auto *dialog = new QMBurningController(_document);
    _document.ask(dialog, [this, dialog](QMSoundDocument &, const QVariantMap &settings) {
        if (const DiscRecorder *recorder = dialog->recorder())
            burn(*recorder, settings);
    });
}

static Result<> burnContents(const SoundContents &contents, const DiscRecorder &recorder,
                             const QVariantMap &settings, QMProcessing &task) {
    const int64_t room = recorder.room();
    if (room > 0 && DiscLayout::of(contents, settings).sectors() > room)
        return platform::errorWithText(QMBurningCommands::tr("The record is too long for this CD!") + ' ' +
                                       QMBurningCommands::tr("Message for long record."));
    const Result<QString> temporary = platform::temporaryFolder();
    if (!temporary)
        return temporary.error();
    const QTemporaryDir folder(*temporary + "/disc-XXXXXX");
    QMTaskSplitter steps(task, {1, 20}); // the drive takes its time
    if (Result<> written =
            QMBurningCommands::writeLayout(contents, settings, folder.filePath("disc.toc"), steps);
        !written)
        return written;
    steps.startNextTask();
    return recorder.write(folder.filePath("disc.toc"), steps);
}

void QMBurningCommands::burn(const DiscRecorder &recorder, const QVariantMap &settings) {
    const auto task = QMTaskController::taskWithName(tr("Burn sound to CD"));
    _document.exportCopy(task, [=](const SoundContents &contents) {
        return burnContents(contents, recorder, settings, *task);
    });
}
