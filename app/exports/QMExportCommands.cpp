#include "app/exports/QMExportCommands.h"

#include "app/document/Changes.h"
#include "app/exports/SegmentFiles.h"
#include "app/exports/SplitPanel.h"
#include "app/shell/RecentFiles.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMFileTaskController.h"
#include "platform/base/Errors.h"
#include "platform/system/UserDefaults.h"

#include <QFileInfo>
#include <QStandardPaths>

using platform::Error;
using platform::Result;
using platform::UserDefaults;
using Contents = QMSoundDocument::Contents;
using SaveChoice = QMSoundDocument::SaveChoice;

const platform::CommandTable &QMExportCommands::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("exportTrack:", &QMExportCommands::exportTrack)
                                  .add("saveSelectionAs:", &QMExportCommands::saveSelectionAs)
                                  .add("splitAccordingToMarkers:", &QMExportCommands::splitAccordingToMarkers)
                                  .add("exportToLibrary:", &QMExportCommands::exportToLibrary);
    return table;
}

bool QMExportCommands::validate(platform::CommandItem &item) {
    if (item.command == "splitAccordingToMarkers:")
        return _document.length() > 0 && !_document.markers()->markers().empty();
    if (item.command == "exportToLibrary:")
        return _document.length() > 0;
    return QMDocumentCommands::validate(item) &&
           (item.command != "saveSelectionAs:" || !_document.currentTrack()->sound()->selection().isEmpty());
}

// --- Parts as files

static Segment wholeTrack(const Contents &contents) {
    const QMTrack &track = *contents.tracks.front();
    return {track.offset(), track.offset() + track.sound()->length()};
}

void QMExportCommands::exportTrack() {
    const auto track = _document.currentTrack();
    askWhere(tr("Export Track"), track->name(), "QMExportTrackDefaultFormat", {track, wholeTrack});
}

void QMExportCommands::saveSelectionAs() {
    const auto track = _document.currentTrack();
    const QMSoundSelection range = track->sound()->selection().shiftedBy(track->offset());
    askWhere(tr("Save Selection As"), tr("Selection"), "QMSelectionDefaultFormat",
             {nullptr, [range](const Contents &) {
                  return Segment{range.start(), range.end()};
              }});
}

/// The format that was chosen last, or else the document's.
static std::shared_ptr<const QMSoundFormat> lastFormat(const QString &key, const QMSoundDocument &document) {
    const auto last =
        QMSoundFormatManager::sharedInstance().formatForName(UserDefaults::standard().string(key));
    return last ? last : document.format();
}

static void prepare(QMSoundSaveController &panel, const QString &formatKey, const QString &name,
                    const QMSoundDocument &document) {
    panel.setAttribute(Qt::WA_DeleteOnClose);
    panel.setFormat(lastFormat(formatKey, document));
    panel.setDirectory(document.path().isEmpty() ? recentFolder() : QFileInfo(document.path()).path());
    panel.setName(QString(name).replace('/', '-'));
}

void QMExportCommands::askWhere(const QString &title, const QString &addition, const QString &formatKey,
                                const Part &part) {
    const Contents contents = _document.contents();
    auto *panel = new QMSoundSaveController(
        contents.metadata, contents.origin,
        part.track ? QMSoundDocument::Tracks{part.track} : contents.tracks, _document.window());
    panel->setWindowTitle(title);
    const QString name = QFileInfo(_document.displayName()).completeBaseName();
    prepare(*panel, formatKey, addition.isEmpty() ? name : QString("%1 (%2)").arg(name, addition), _document);
    QObject::connect(panel, &QDialog::accepted, &_document, [this, panel, formatKey, part] {
        UserDefaults::standard().setValue(formatKey, panel->format()->formatName());
        write(part, panel->selectedFiles().value(0), {panel->format(), panel->changes()});
    });
    panel->open();
}

/// Does something in the background with a copy of the document, and tells the user what failed.
template <class Work> static void work(QMSoundDocument &document,
                                       const std::shared_ptr<QMTaskController> &task,
                                       const std::shared_ptr<QMTrack> &only, const Work &work) {
    const auto self = std::static_pointer_cast<QMSoundDocument>(document.shared_from_this());
    platform::async([=] {
        const std::optional<Contents> contents = self->copyOfContents(task, only);
        const Result<> done = contents ? work(*contents) : Result<>(Error::cancelled());
        task->stopTask();
        if (!done)
            platform::inMainAsync(
                [self, error = done.error()] { QMErrorPresenter::presentError(error, self->window()); });
    });
}

void QMExportCommands::write(const Part &part, const QString &path, const SaveChoice &choice) {
    const auto task = std::make_shared<QMFileTaskController>(path);
    task->startTaskWithName(tr("Write file '%1'").arg(QFileInfo(path).fileName()));
    work(_document, task, part.track, [=](const Contents &contents) {
        return QMSoundDocument::write(contentsOf(part.segment(contents), contents), path, choice, *task);
    });
}

// --- Many files

void QMExportCommands::splitAccordingToMarkers() {
    const Contents contents = _document.contents();
    auto *panel = new SplitPanel(contents.metadata, contents.origin, contents.tracks,
                                 _document.markers()->markers(), _document.window());
    prepare(*panel, "QMSplitFormat", QFileInfo(_document.displayName()).completeBaseName(), _document);
    QObject::connect(panel, &QDialog::accepted, &_document, [this, panel] {
        UserDefaults::standard().setValue("QMSplitFormat", panel->format()->formatName());
        split(panel->folder(), {panel->format(), panel->changes()});
    });
    panel->open();
}

void QMExportCommands::split(const QString &folder, const SaveChoice &choice) {
    const auto task = std::make_shared<QMFileTaskController>(folder);
    task->startTaskWithName(tr("Save sound segments"));
    const bool numbered = UserDefaults::standard().boolean("QMNameTracks");
    work(_document, task, nullptr, [=, splitting = Splitting::chosen()](const Contents &contents) {
        const auto markers = platform::archivedObject<QMMarkerList>(contents.metadata["QMMarkerList"]);
        int64_t length = 0;
        for (const auto &track : contents.tracks)
            length = std::max(length, track->offset() + track->sound()->length());
        return writeSegments(contents, splitting.segmentsOf(markers->markers(), length), folder, choice,
                             numbered, *task);
    });
}

// --- The music library

/// In the folder for music, where nothing is yet.
static QString pathInLibrary(const QString &title, const QString &extension) {
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::MusicLocation));
    for (int number = 1;; number++) {
        const QString name = number == 1 ? title : QString("%1-%2").arg(title).arg(number);
        const QString path = folder.filePath(fileNames({{0, 0, name}}, extension).front());
        if (!QFileInfo::exists(path))
            return path;
    }
}

void QMExportCommands::exportToLibrary() {
    const auto fail = [&](const QString &why) {
        QMErrorPresenter::showMessage(tr("Adding the file to iTunes failed"), why, _document.window());
    };
    if (_document.tracks().size() > 1)
        return fail(tr("You can only add single-track documents"));
    const auto format = QMSoundFormatManager::sharedInstance().formatForExtension("m4a");
    if (!format || !format->properties().canWrite)
        return fail(tr("The exporter is missing!"));
    if (QMErrorPresenter::showInfo({.message = tr("Please ensure that iTunes is configured"),
                                    .description = tr("iTunes warning"),
                                    .buttons = {tr("OK"), tr("Cancel")},
                                    .icon = QMessageBox::Question,
                                    .silenceKey = "QMExportCheckITunes"}) != QMErrorPresenter::First)
        return;

    const Contents contents = _document.contents();
    const QVariantMap before = format->metadataFrom(contents.origin, contents.metadata);
    QVariantMap metadata = before;
    if (!format->settingsForMetadata(metadata, contents.tracks.front()->sound()->quality()))
        return;
    if (metadata["QMTitle"].toString().isEmpty())
        metadata["QMTitle"] = QFileInfo(_document.displayName()).completeBaseName();
    const QString path = pathInLibrary(metadata["QMTitle"].toString(), "m4a");
    write({nullptr, wholeTrack}, path, {format, changesBetween(before, metadata)});
}
