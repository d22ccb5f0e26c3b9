#include "app/burning/QMBurningCommands.h"

#include "app/burning/DiscCheck.h"
#include "app/burning/DiscSource.h"
#include "app/burning/QMBurningController.h"
#include "framework/formats/MetadataKeys.h"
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
#include "platform/events/Threads.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"

#include <QPointer>
#include <QScopeGuard>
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
                                                       soundFile, {{key::BitDepth, 16}}, task);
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
        return refuse(tr("It has several tracks. “Bounce Document” in the menu “Track” makes one of them."));
    auto *dialog = new QMBurningController(_document);
    _document.ask(dialog, [this, dialog](QMSoundDocument &, const QVariantMap &settings) {
        if (const DiscRecorder *recorder = dialog->recorder())
            burn(*recorder, settings);
    });
}

/// Examines the disc in the drive first, which may take some seconds.
void QMBurningCommands::burn(const DiscRecorder &recorder, const QVariantMap &settings) {
    platform::async([=, this, document = QPointer(&_document)] {
        platform::inMainAsync([=, this, disc = recorder.disc()] {
            if (document)
                burn(recorder, disc, settings);
        });
    });
}

void QMBurningCommands::burn(const DiscRecorder &recorder, const DiscRecorder::Disc &disc,
                             const QVariantMap &settings) {
    const auto tell = [this](const QString &message, const QString &description) {
        QMErrorPresenter::showMessage(message, description, _document.window());
    };
    if (disc.sectors > 0 && DiscLayout::of(_document.contents(), settings).sectors() > disc.sectors)
        return tell(tr("The sound is too long for this disc."),
                    tr("Shorten it, or insert a disc with more free space."));
    if (!disc.isUsed)
        return write(recorder, settings, false);
    if (!disc.canBeErased)
        return tell(tr("There is something on this disc already."), tr("Please insert an empty one."));
    const auto answered = [=, this, document = QPointer(&_document)](QMErrorPresenter::Answer answer) {
        if (document && answer == QMErrorPresenter::First)
            write(recorder, settings, true);
    };
    QMErrorPresenter::showInfo({.message = tr("There is something on this disc already."),
                                .description = tr("It is lost if you go on."),
                                .buttons = {tr("Erase and Burn"), tr("Cancel")}},
                               _document.window(), answered);
}

/// Reads the disc again, and returns an error if it isn't correct.
static Result<> checkDisc(const DiscRecorder &recorder, const DiscLayout &layout, const QString &soundFile,
                          QMProcessing &task) {
    task.setTaskName(QMBurningCommands::tr("Compare the disc with the sound"));
    const QString copy = soundFile + ".disc";
    if (Result<> read = recorder.read(copy, 4 * DiscLayout::SectorFrames * layout.sectors(), task); !read)
        return read;
    const auto isSame = isSameDisc(layout, soundFile, copy);
    if (!isSame)
        return isSame.error();
    if (*isSame)
        return {};
    return platform::errorWithText(
        QMBurningCommands::tr("The disc doesn't hold what was written to it. Please try another one."));
}

static Result<> burnContents(const SoundContents &contents, const DiscRecorder &recorder,
                             const QVariantMap &settings, bool erases, QMProcessing &task) {
    const Result<QString> temporary = platform::temporaryFolder();
    if (!temporary)
        return temporary.error();
    const QTemporaryDir folder(*temporary + "/disc-XXXXXX");
    const QString path = folder.filePath("disc.toc");
    // Writing takes much longer than preparing, and reading takes half as long as that.
    QMTaskSplitter steps(task, {1, 20, 10});
    if (Result<> written = QMBurningCommands::writeLayout(contents, settings, path, steps); !written)
        return written;
    steps.startNextTask();
    if (Result<> erased = erases ? recorder.erase(steps) : Result<>(); !erased)
        return erased;
    if (Result<> burned = recorder.write(path, steps); !burned)
        return burned;
    steps.startNextTask();
    const auto eject = qScopeGuard([&] { recorder.eject(); });
    return checkDisc(recorder, DiscLayout::of(contents, settings), path + ".wav", steps);
}

void QMBurningCommands::write(const DiscRecorder &recorder, const QVariantMap &settings, bool erases) {
    const auto task = QMTaskController::taskWithName(tr("Burn sound to CD"));
    task->setCanPause(false); // a drive can't pause
    _document.exportCopy(task, [=](const SoundContents &contents) {
        return burnContents(contents, recorder, settings, erases, *task);
    });
}
