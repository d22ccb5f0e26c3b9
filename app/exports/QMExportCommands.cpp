#include "app/exports/QMExportCommands.h"

#include "app/document/Changes.h"
#include "app/exports/SegmentFiles.h"
#include "app/exports/SplitPanel.h"
#include "app/shell/RecentFiles.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/Timeline.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMFileTaskController.h"
#include "platform/base/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"

#include <QFileInfo>
#include <QStandardPaths>

using platform::Result;
using platform::UserDefaults;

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

static Segment wholeTrack(const SoundContents &contents) {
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
             {nullptr, [range](const SoundContents &) { return Segment{range.start(), range.end()}; }});
}

/// Returns the format that the user chose last, or else the document's.
static std::shared_ptr<const QMSoundFormat> lastFormat(const QString &key, const QMSoundDocument &document) {
    const auto last =
        QMSoundFormatManager::sharedInstance().formatForName(UserDefaults::standard().string(key));
    return last ? last : document.format();
}

static void prepare(QMSoundSaveController &panel, const QString &formatKey, const QMSoundDocument &document) {
    panel.setAttribute(Qt::WA_DeleteOnClose);
    panel.setFormat(lastFormat(formatKey, document));
    panel.setDirectory(document.path().isEmpty() ? recentFolder() : QFileInfo(document.path()).path());
}

static QString nameOf(const QMSoundDocument &document) {
    return QMSoundFormatManager::sharedInstance().withoutExtension(document.displayName());
}

/// Returns the contents for a panel that asks where parts of them go.
static SoundContents contentsForParts(const QMSoundDocument &document) {
    SoundContents contents = document.contents();
    leaveFilm(contents.metadata);
    return contents;
}

void QMExportCommands::askWhere(const QString &title, const QString &addition, const QString &formatKey,
                                const Part &part) {
    SoundContents contents = contentsForParts(_document);
    if (part.track)
        contents.tracks = {part.track};
    auto *panel = new QMSoundSaveController(contents, _document.window());
    panel->setWindowTitle(title);
    prepare(*panel, formatKey, _document);
    const QDir folder = panel->directory();
    const QString name = nameOf(_document), file = name + '.' + panel->format()->defaultExtension();
    // Without an addition, the file could be the document's own.
    const bool isFree = addition.isEmpty() && !folder.exists(file);
    const QString number = tr("Track %1").arg(_document.indexOf(part.track) + 1);
    const QString whole = QString("%1 (%2)").arg(name, addition.isEmpty() ? number : addition);
    panel->setName(platform::fileNameFor(isFree ? name : whole, folder.path()));
    QObject::connect(panel, &QDialog::accepted, &_document, [this, panel, formatKey, part] {
        UserDefaults::standard().setValue(formatKey, panel->format()->formatName());
        write(part, panel->selectedFiles().value(0), {panel->format(), panel->changes()});
    });
    panel->open();
}

/// Returns the question about sound that is too loud. It can use the document, which exists as long as an
/// export is running.
MayCutOff QMExportCommands::mayCutOff() {
    return [this](double decibels) { return _document.askToCutOff(decibels); };
}

void QMExportCommands::write(const Part &part, const QString &path, const SaveChoice &choice) {
    if (_document.file().isSameFile(FileState::of(path)))
        _document.noteChange(); // its file won't have everything any more
    const auto task = std::make_shared<QMFileTaskController>(path);
    task->startTaskWithName(tr("Write file '%1'").arg(QFileInfo(path).fileName()));
    const auto writePart = [=, this](const SoundContents &contents) {
        return writeContents(contentsOf(part.segment(contents), contents), path, choice, *task, mayCutOff());
    };
    _document.exportCopy(task, writePart, part.track);
}

// --- Many files

void QMExportCommands::splitAccordingToMarkers() {
    auto *panel =
        new SplitPanel(contentsForParts(_document), _document.markers()->markers(), _document.window());
    prepare(*panel, "QMSplitFormat", _document);
    panel->setName(platform::fileNameFor(nameOf(_document), panel->directory().path()));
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
    _document.exportCopy(task, [=, this, splitting = Splitting::chosen()](const SoundContents &contents) {
        return writeSegments(
            contents, splitting.segmentsOf(markersIn(contents.metadata), timelineLength(contents.tracks)),
            folder, choice, numbered, *task, mayCutOff());
    });
}

// --- The music library

/// Writes a file into the music folder, under a name that is still free.
static Result<> writeToLibrary(const SoundContents &contents, const QString &title, const SaveChoice &choice,
                               QMProcessing &task, const MayCutOff &mayCutOff) {
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::MusicLocation));
    if (!folder.mkpath("."))
        return platform::lastSystemError();
    const auto file = platform::FileReplacement::beginIn(folder.path(), "library.m4a");
    if (!file)
        return file.error();
    if (Result<> written = writeContents(contents, file->path(), choice, task, mayCutOff); !written)
        return written;
    for (std::vector<Segment> songs = {{0, 0, title}};; songs.push_back(songs.front())) {
        const QString name = fileNames(songs, "m4a", folder.path()).back();
        const Result<> moved = platform::moveToFreePath(file->path(), folder.filePath(name));
        if (moved || moved.error().code != EEXIST)
            return moved;
    }
}

void QMExportCommands::exportToLibrary() {
    // Keeps the document alive if it is closed while the questions are open.
    const auto document = _document.shared_from_this();
    const auto fail = [&](const QString &why) {
        QMErrorPresenter::showMessage(tr("The sound could not be added to the music library"), why,
                                      _document.window());
    };
    if (_document.tracks().size() > 1)
        return fail(tr("You can only add single-track documents"));
    const auto format = QMSoundFormatManager::sharedInstance().formatForExtension("m4a");
    if (!format || !format->properties().canWrite)
        return fail(tr("The exporter is missing!"));
    if (QMErrorPresenter::showInfo(
            {.message = tr("Add this sound to the music library?"),
             .description =
                 tr("It becomes an M4A file in your folder for music, where music programs find it."),
             .buttons = {tr("OK"), tr("Cancel")},
             .icon = QMessageBox::Question,
             .silenceKey = "QMExportCheckITunes"}) != QMErrorPresenter::First)
        return;

    const SoundContents contents = _document.contents();
    const QVariantMap before = format->metadataFrom(contents.origin, contents.metadata);
    QVariantMap metadata = before;
    if (!format->settingsForMetadata(metadata, contents.tracks.front()->sound()->quality()))
        return;
    if (metadata[key::Title].toString().isEmpty())
        metadata[key::Title] = nameOf(_document);
    const QString title = metadata[key::Title].toString();
    const SaveChoice choice = {format, changesBetween(before, metadata)};
    const auto task = QMTaskController::taskWithName(tr("Add to Music Library"));
    _document.exportCopy(task, [=, this](const SoundContents &copy) {
        return writeToLibrary(contentsOf(wholeTrack(copy), copy), title, choice, *task, mayCutOff());
    });
}
