/// Saving sound documents.

#include "app/document/Changes.h"
#include "app/document/QMSoundDocument.h"
#include "app/document/QMSoundSaveController.h"
#include "app/shell/RecentFiles.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMFileTaskController.h"
#include "framework/services/QMUndoManager.h"
#include "platform/base/Errors.h"
#include "platform/base/Numbers.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"

#include <QFileInfo>

using platform::Error;
using platform::Result;
using platform::UserDefaults;

/// All data that a save writes, as it was at one moment.
struct QMSoundDocument::Snapshot : SoundContents {
    ContentNumber contentNumber;
    QString path; ///< of the document's file
    OnDisk onDisk;

    /// Returns whether the file still holds the same sound in the chosen format, so that only its tags have
    /// to be written.
    bool isOnDisk(const SaveChoice &choice) const {
        return choice.format == onDisk.format && choice.changes.isEmpty() &&
               choice.format->properties().canEditMetadata && onDisk.file.exists() &&
               onDisk.contentNumber == contentNumber && onDisk.file == FileState::of(path);
    }

    /// Writes the file. If only tags and markers are new, the rest of the old file is copied.
    Result<> write(const QString &place, const SaveChoice &choice, QMProcessing &task,
                   const MayCutOff &mayCutOff) const {
        if (isOnDisk(choice)) {
            Result<> written = choice.format->setMetadata(metadata, path, place, task);
            // If the tags can't be changed alone, the file is written anew, but only if nothing gets lost
            // that the user wasn't asked about.
            if (written || written.error().isCancelled() || !canRewriteWithoutLoss(*this, choice))
                return written;
        }
        return writeContents(*this, place, choice, task, mayCutOff);
    }
};

QMSoundDocument::ContentNumber QMSoundDocument::contentNumber() const {
    return {_undoManager->contentNumber(), state().others - _tempoChanges};
}

QVariantMap QMSoundDocument::metadataWithMarkers() const {
    QVariantMap metadata = _metadata;
    metadata.remove(key::FileSize);     // the size of the old file
    metadata[key::MarkerRate] = rate(); // the unit in which markers are counted
    setMarkers(metadata, _markers->markers());
    return metadata;
}

SoundContents QMSoundDocument::contents() const {
    return {_tracks, metadataWithMarkers(), _onDisk.format,
            file(),  _onDisk.encoding,      _originalContent == contentNumber()};
}

SoundEncoding QMSoundDocument::encoding() const {
    return _format && !_tracks.empty() ? _format->encodingFor(_metadata, _tracks.back()->sound()->quality())
                                       : SoundEncoding();
}

// --- Asking the user

void QMSoundDocument::askAboutLosses(const Answer &maySave) {
    QStringList reasons;
    if (_format && UserDefaults::standard().boolean("QMCheckFaithfulness")) {
        Snapshot now = {contents(), contentNumber(), path(), _onDisk};
        const SaveChoice choice = {_format, {}};
        if (now.isOnDisk(choice))
            now.tracks.clear();
        reasons = lossesOf(now, choice, path());
    }
    if (reasons.isEmpty())
        return maySave(true);
    QMErrorPresenter::showInfo(
        {.message = tr("This format cannot keep everything. Save anyway?"),
         .description = QMSoundSaveController::warningStringForWarnings(reasons),
         .buttons = {tr("Save"), tr("Cancel")}},
        window(), [maySave](QMErrorPresenter::Answer answer) { maySave(answer == QMErrorPresenter::First); });
}

void QMSoundDocument::saveWhereChosen(SaveKind kind, const Answer &saved) {
    const QMSoundFormatManager &formats = QMSoundFormatManager::sharedInstance();
    auto format = _format;
    if (kind == SaveKind::SaveTo)
        if (const auto last = formats.formatForName(UserDefaults::standard().string("QMSaveToFormat")))
            format = last;
    askWhereToSave(kind, format, saved);
}

void QMSoundDocument::askWhereToSave(SaveKind kind, const std::shared_ptr<const QMSoundFormat> &proposed,
                                     const Answer &saved) {
    const auto now = std::make_shared<Snapshot>(Snapshot{contents(), contentNumber(), path(), _onDisk});
    auto *panel = new QMSoundSaveController(*now, window());
    panel->setIsCopied([now](const SaveChoice &choice) { return now->isOnDisk(choice); });
    panel->setOwnExtension(QFileInfo(path()).suffix());
    panel->setFormat(proposed);
    panel->setAttribute(Qt::WA_DeleteOnClose);
    panel->setWindowTitle(kind == SaveKind::SaveTo ? tr("Save a Copy") : tr("Save As"));
    panel->setDirectory(path().isEmpty() ? recentFolder() : QFileInfo(path()).path());
    const QString title = path().isEmpty() ? _metadata[key::Title].toString() : QString();
    panel->setName(title.isEmpty() ? displayName() : platform::fileNameFor(title, panel->directory().path()));

    const auto self = std::static_pointer_cast<QMSoundDocument>(shared_from_this());
    connect(panel, &QDialog::finished, this, [self, panel, kind, saved](int result) {
        if (result == QDialog::Accepted)
            self->saveWith(panel->selectedFiles().value(0), kind, {panel->format(), panel->changes()}, saved);
        else
            saved(false);
    });
    panel->open();
}

QString QMSoundDocument::missingInFile() const {
    return _onDisk.isMix ? tr("The file “%1” holds only the mix of the tracks.").arg(displayName())
                         : QString();
}

void QMSoundDocument::saveWholeWhereChosen(const Answer &saved) {
    askWhereToSave(SaveKind::SaveAs, QMSoundFormatManager::sharedInstance().formatForName("Velmora"), saved);
}

// --- Writing

void QMSoundDocument::saveWith(const QString &path, SaveKind kind, const SaveChoice &choice,
                               const Answer &saved) {
    if (kind == SaveKind::SaveTo)
        UserDefaults::standard().setValue("QMSaveToFormat", choice.format->formatName());
    write(path, kind, [=, this] { return writeFile(path, kind, choice); }, saved);
}

Document::Writing QMSoundDocument::prepareToWrite(const QString &path, SaveKind kind) {
    return [=, this, choice = SaveChoice{_format, {}}] { return writeFile(path, kind, choice); };
}

/// Notes which file has the picture of the film after a save.
static void followFilm(QVariantMap &metadata, FilmPicture picture, const QString &path, bool isCopy) {
    const bool isThere = isFilmThere(metadata); // false if the new file has replaced it
    if (picture == FilmPicture::Kept && !(isCopy && isThere))
        noteFilm(metadata, path);
    else if (picture == FilmPicture::Lost && !isThere)
        metadata.remove(key::Film);
}

Result<> QMSoundDocument::writeFile(const QString &path, SaveKind kind, const SaveChoice &choice) {
    if (!choice.format || !choice.format->properties().canWrite)
        return platform::errorWithText(tr("Velmora cannot write in this file format"));
    const auto task = std::make_shared<QMFileTaskController>(path);
    task->startTaskWithName(tr("Write file '%1'").arg(QFileInfo(path).fileName()));
    const auto ended = qScopeGuard([&] { task->stopTask(); });

    std::optional<Snapshot> now;
    waitForEdits(task, [&] {
        noteStateToWrite();
        now = {contents().copy(), contentNumber(), this->path(), _onDisk};
    });
    if (!now)
        return Error::cancelled();
    task->setTaskName(tr("Export to format: %1").arg(choice.format->localizedFormatName()));
    const auto mayCutOff = [this](double decibels) { return askToCutOff(decibels); };
    const FilmPicture picture = pictureFor(*now, *choice.format, now->isOnDisk(choice));
    if (picture != FilmPicture::Kept)
        now->metadata.remove(key::Film);
    if (Result<> written = now->write(path, choice, *task, mayCutOff); !written)
        return written;
    platform::inMain([&] { followFilm(_metadata, picture, path, kind == SaveKind::SaveTo); });
    if (kind != SaveKind::SaveTo)
        platform::inMain([&, file = FileState::of(path)] {
            takeOver(choice, {file, choice.format, now->contentNumber, choice.format->mixes(now->tracks)});
            if (kind == SaveKind::SaveAs)
                UserDefaults::standard().setValue("QMDefaultFormat", choice.format->formatName());
        });
    return {};
}

/// Waits for running edits, and then calls `then` with access to the tracks, unless the task was cancelled or
/// the document closed. Later edits needn't wait for the file to be written.
void QMSoundDocument::waitForEdits(const std::shared_ptr<QMTaskController> &task, const platform::Job &then) {
    if (!_accessController->accessWithTask(task))
        return;
    const auto access = _accessController->autoreleaseAccess();
    platform::inMain([&] {
        if (!isOpen())
            return;
        task->showIn(window());
        then();
    });
}

void QMSoundDocument::exportCopy(const std::shared_ptr<QMTaskController> &task, const Export &write,
                                 const std::shared_ptr<QMTrack> &only) {
    exportWith([=, this]() -> Result<> {
        const auto end = qScopeGuard([&] { task->stopTask(); });
        std::optional<SoundContents> copy;
        waitForEdits(task, [&] {
            copy = contents();
            if (only)
                copy->tracks = {only};
            copy = copy->copy();
        });
        return copy ? write(*copy) : Error::cancelled();
    });
}

bool QMSoundDocument::askToCutOff(double decibels) {
    const platform::Completion answered;
    bool mayCutOff = false;
    const QString text = tr("At its loudest moment it would be cut off by %1 dB, which can be heard as a "
                            "crackle. Turn it down by as much first.");
    platform::inMain([&] {
        QMErrorPresenter::showInfo({.message = tr("The sound is too loud for this format. Save anyway?"),
                                    .description = text.arg(platform::shownNumber(decibels, 1)),
                                    .buttons = {tr("Save"), tr("Cancel")}},
                                   window(), [&](QMErrorPresenter::Answer answer) {
                                       mayCutOff = answer == QMErrorPresenter::First;
                                       answered.finish();
                                   });
    });
    answered.wait();
    return mayCutOff;
}

bool QMSoundDocument::tellIfTooLoud(float peak) {
    const double excess = cutOff(peak, _onDisk.encoding);
    if (excess == 0)
        return false;
    const QString text =
        tr("At its loudest moment it was cut off by %1 dB, which can be heard as a crackle. Turn "
           "it down by as much, and do it again.");
    QMErrorPresenter::showMessage(tr("The sound is too loud."), text.arg(platform::shownNumber(excess, 1)),
                                  window());
    return true;
}

/// Forgets the parts of the old file. Lyrics with times stay if the sound is still the same.
static void notePartsOfNewFile(QVariantMap &metadata, const QMSoundFormat &format, bool isOriginal) {
    forgetParts(metadata);
    if (isOriginal && keepsTag(format.otherTags(), QMid3Converter::UnknownTags) &&
        QMid3Converter::hasFrame(metadata, QMid3Converter::TimedLyrics))
        notePart(metadata, FilePart::TimedLyrics);
}

/// Makes a file that has been written the document's file.
void QMSoundDocument::takeOver(const SaveChoice &choice, const OnDisk &onDisk) {
    QVariantMap metadata = choice.format->metadataFrom(_onDisk.format, _metadata);
    if (choice.format != _onDisk.format)
        for (const char *fact : {key::Codec, key::BitRate}) // describe the old file
            metadata.remove(fact);
    if (choice.format != _onDisk.format || onDisk.contentNumber != _onDisk.contentNumber) {
        metadata.remove(QMSoundFormat::MoreThanStereo);
        notePartsOfNewFile(metadata, *choice.format, onDisk.contentNumber == _originalContent);
    }
    metadata[key::FileSize] = onDisk.file.size;
    _format = choice.format;
    _onDisk = onDisk;
    setMetadata(withChanges(metadata, choice.changes));
    _onDisk.encoding = encoding();
}
