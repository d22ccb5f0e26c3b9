#include "app/analysis/QMSonogramDocument.h"

#include "app/analysis/InBackground.h"
#include "app/analysis/PictureFiles.h"
#include "app/analysis/QMSonogramController.h"
#include "app/analysis/SonogramFile.h"
#include "app/analysis/SonogramPaper.h"
#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundMixing.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMMixerPlayer.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMFileTaskController.h"
#include "platform/base/Errors.h"
#include "platform/events/Undo.h"

#include <QFileInfo>
#include <algorithm>

using platform::CommandItem;
using platform::Notifications;
using platform::Result;

QMSonogramDocument::QMSonogramDocument() :
    Document(std::make_shared<platform::Undo>()), _parameters("QMSono") {
    _playback.setPlayer(std::make_shared<QMMixerPlayer>());
}

// Opening

/// Returns the selected data. It costs nothing unless only some channels are selected.
static std::optional<QMSoundData> selectedData(const QMSoundData &data, const QMSoundSelection &range,
                                               QMProcessing &task) {
    const QMSoundData part = data.part(range.start(), range.end());
    if (range.numberSelected(data.quality().channels()) == data.quality().channels())
        return part;
    const Result<QMSoundData> channels = takeChannels(part, range.mask(), &task);
    return channels ? std::optional(*channels) : std::nullopt;
}

void QMSonogramDocument::makeSonogramFromDocument(QMSoundDocument &source) {
    const auto sound = source.currentTrack()->sound();
    const QMSoundData data = sound->data();
    QMSoundSelection range = sound->selection().within(data.length());
    if (range.isEmpty())
        range = {0, data.length()};

    const auto document = std::make_shared<QMSonogramDocument>();
    document->setName(tr("Sonogram for '%1'").arg(source.displayName()));
    document->linkTo(std::static_pointer_cast<QMSoundDocument>(source.shared_from_this()), sound,
                     range.start());
    inBackground<QMSoundData>(
        source.window(), tr("Make a copy of the selected sound"),
        [=](QMProcessing &task) { return selectedData(data, range, task); },
        [document](QWidget *, const QMSoundData &selected) {
            Documents::shared().add(document);
            document->openWithSound(QMSound::soundWithData(selected));
        });
}

void QMSonogramDocument::openWithSound(const std::shared_ptr<QMSound> &sound) {
    _sound = sound;
    _playback.setRate(sound->quality().rate());
    _playback.setLastPos(sound->length());
    showWindow();
}

std::shared_ptr<Document> QMSonogramDocument::openFile(const QString &path) {
    const QFileInfo file(path);
    if (file.suffix().toLower() != SonogramFile::Suffix)
        return nullptr;
    const auto document = std::make_shared<QMSonogramDocument>();
    document->setPath(path);
    Documents::shared().add(document);
    const auto task = std::make_shared<QMFileTaskController>(path);
    task->startTaskWithName(tr("Open file '%1'").arg(file.fileName()));
    platform::async([document, task, path]() mutable {
        auto read = readSonogram(path, *task);
        task->stopTask();
        platform::inMainAfter(0, [document = std::move(document), read = std::move(read)] {
            if (read && document->_parameters.take(read->shown))
                return document->begin(*read);
            const bool wasCancelled = !read && read.error().isCancelled();
            if (!wasCancelled)
                QMErrorPresenter::showMessage(tr("“%1” can't be opened.").arg(document->displayName()),
                                              read ? tr("It is damaged, or no sonogram.")
                                                   : read.error().text);
            document->close();
        });
    });
    return document;
}

void QMSonogramDocument::begin(const SonogramFile &file) {
    openWithSound(QMSound::soundWithData(file.data));
    controller()->restore(file.shown);
}

QWidget *QMSonogramDocument::makeWindow() {
    return new QMSonogramController(std::static_pointer_cast<QMSonogramDocument>(shared_from_this()));
}

QMSonogramController *QMSonogramDocument::controller() const {
    return static_cast<QMSonogramController *>(window());
}

void QMSonogramDocument::close() {
    stopSound();
    Document::close();
}

// The original sound

void QMSonogramDocument::linkTo(const std::shared_ptr<QMSoundDocument> &document,
                                const std::shared_ptr<QMSound> &sound, int64_t offset) {
    _originalDocument = document;
    _originalSound = sound;
    _originalOffset = offset;
    connect(document.get(), &Document::closed, this, [this] { soundChanged(); });
    Notifications::observe(this, QMSound::Changed, sound, &QMSonogramDocument::soundChanged);
}

/// Forgets the original sound for good when it has changed.
void QMSonogramDocument::soundChanged(const platform::Notice &) {
    if (_originalSound)
        Notifications::ignore(this, QMSound::Changed, std::exchange(_originalSound, nullptr));
}

void QMSonogramDocument::showInSource(int64_t position) {
    const auto document = _originalDocument.lock();
    if (!_originalSound || !document)
        return;
    const auto &tracks = document->tracks();
    const auto track =
        std::ranges::find_if(tracks, [&](const auto &each) { return each->sound() == _originalSound; });
    if (track == tracks.end())
        return;
    const int64_t place = std::clamp<int64_t>(position, 0, _sound->length()) + _originalOffset;
    _originalSound->setSelection({place, place});
    document->setCurrentTrack(*track);
    Q_EMIT document->selectionWanted();
    document->showWindow();
}

// Playing

std::shared_ptr<QMPlayer> QMSonogramDocument::player() const { return _playback.player(); }

void QMSonogramDocument::playSound() {
    const auto &player = _playback.player();
    const int64_t position = _playback.playerPos();
    player->setTracks({QMTrack::trackForSound(_sound)}, _sound->quality().rate());
    player->setRange({0, _sound->length()}, false);
    _playback.setPlayerPos(position < _sound->length() ? position : 0);
    player->start();
}

void QMSonogramDocument::stopSound() { _playback.player()->stop(); }
void QMSonogramDocument::togglePause() { _playback.isPlaying() ? stopSound() : playSound(); }

// Saving

QList<FileKind> QMSonogramDocument::fileKinds(SaveKind kind) const {
    const FileKind own = {tr("Sonogram"), SonogramFile::Suffix};
    return kind == SaveKind::SaveTo ? pictureKinds() << own : QList{own};
}

void QMSonogramDocument::saveWhereChosen(SaveKind kind, const Answer &saved) {
    if (kind == SaveKind::SaveTo || _sound->length() < SonogramFile::TooLong)
        return Document::saveWhereChosen(kind, saved);
    const auto self = std::static_pointer_cast<QMSonogramDocument>(shared_from_this());
    QMErrorPresenter::showInfo({.message = tr("This sonogram is too long to be saved."),
                                .description = tr("You can save a picture of what is seen."),
                                .buttons = {tr("Save a Picture..."), tr("Cancel")}},
                               window(), [self, saved](QMErrorPresenter::Answer answer) {
                                   if (answer == QMErrorPresenter::First)
                                       self->Document::saveWhereChosen(SaveKind::SaveTo, saved);
                                   else
                                       saved(false);
                               });
}

Document::Writing QMSonogramDocument::prepareToWrite(const QString &path, SaveKind kind) {
    const auto task = std::make_shared<QMFileTaskController>(path);
    const auto withTask = [task, path](const Writing &write) {
        return [task, path, write] {
            task->startTaskWithName(tr("Write file '%1'").arg(QFileInfo(path).fileName()));
            const auto ended = qScopeGuard([&] { task->stopTask(); });
            return write();
        };
    };
    const bool isOwn = QFileInfo(path).suffix().toLower() == SonogramFile::Suffix;
    if (!isOwn && kind == SaveKind::SaveTo)
        return withTask([task, path, paper = controller()->paper()]() mutable -> Result<> {
            if (!paper.collect(*task))
                return platform::Error::cancelled();
            return writePicture(paper, path);
        });
    if (!isOwn)
        return [] { return platform::errorWithText(tr("The names of sonograms end in “.velsono”.")); };
    if (_sound->length() >= SonogramFile::TooLong)
        return [] { return platform::errorWithText(tr("This sonogram is too long to be saved.")); };
    QVariantMap shown = _parameters.stored();
    shown.insert(controller()->state());
    return withTask([task, path, file = SonogramFile{_sound->data(), shown}] {
        return writeSonogram(file, path, *task);
    });
}

// Commands

const platform::CommandTable &QMSonogramDocument::commands() const {
    static const auto table = platform::CommandTable(Document::commands())
                                  .add("togglePause:", &QMSonogramDocument::togglePause)
                                  .add("playSound:", &QMSonogramDocument::playSound)
                                  .add("stopSound:", &QMSonogramDocument::stopSound)
                                  .add("fastForward:", &QMSonogramDocument::fastForward)
                                  .add("fastRewind:", &QMSonogramDocument::fastRewind);
    return table;
}

/// Always allows saving, because changes of the view can be saved, too. They don't make the document count as
/// edited.
bool QMSonogramDocument::validate(CommandItem &item) {
    if (item.command == "togglePause:" && item.inMenu)
        item.title = _playback.isPlaying() ? tr("Stop Playback") : tr("Start Playback");
    if (item.command == "saveDocumentTo:")
        item.title = tr("Export...");
    if (item.command == "saveDocument:")
        return !isSaving();
    if (item.command == "stopSound:" || item.command == "fastForward:")
        return _playback.isPlaying();
    return Document::validate(item);
}

#include "moc_QMSonogramDocument.cpp"
