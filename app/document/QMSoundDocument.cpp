#include "app/document/QMSoundDocument.h"

#include "app/document/Changes.h"
#include "app/document/QMDocumentPlayback.h"
#include "app/shell/Documents.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/SamplerLoops.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/Timeline.h"
#include "framework/playback/QMMixerPlayer.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/base/Numbers.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <cmath>

using platform::Notice;
using platform::Notifications;
using platform::UserDefaults;
using Tracks = QMSoundDocument::Tracks;

auto QMSoundDocument::commandsMakers() -> std::vector<CommandsMaker> & {
    static std::vector<CommandsMaker> makers;
    return makers;
}

bool QMSoundDocument::addCommands(const CommandsMaker &maker) {
    commandsMakers().push_back(maker);
    return true;
}

QMSoundDocument::QMSoundDocument(Construction) : QMSoundDocument(std::make_shared<QMAccessController>()) {}

QMSoundDocument::QMSoundDocument(const std::shared_ptr<QMAccessController> &accessController) :
    QMSoundDocument(accessController, std::make_shared<QMUndoManager>(accessController)) {}

QMSoundDocument::QMSoundDocument(const std::shared_ptr<QMAccessController> &accessController,
                                 const std::shared_ptr<QMUndoManager> &undoManager) :
    Document(undoManager),
    _accessController(accessController),
    _undoManager(undoManager),
    _markers(std::make_shared<QMMarkerList>()),
    _format(QMSoundFormatManager::sharedInstance().defaultFormat()) {
    if (!_format)
        _format = QMSoundFormatManager::sharedInstance().formatForExtension("velm");
    _markers->setUndoManager(_undoManager);
    _undoManager->setLevels(int(UserDefaults::standard().integer("QMUndoDepth")));
    UserDefaults::standard().observe(this, "QMUndoDepth", &QMSoundDocument::followSettings);
    UserDefaults::standard().observe(this, "QMDefaultRythm", &QMSoundDocument::followSettings);

    auto playback = std::make_unique<QMDocumentPlayback>(*this);
    _playback = playback.get();
    _commands.push_back(std::move(playback));
    for (const CommandsMaker &maker : commandsMakers()) {
        _commands.push_back(maker(*this));
        _commands[_commands.size() - 2]->setNextTarget(_commands.back().get());
    }
}

QMSoundDocument::~QMSoundDocument() = default;

std::shared_ptr<QMSoundDocument> QMSoundDocument::current() {
    return std::dynamic_pointer_cast<QMSoundDocument>(Documents::shared().current());
}

std::shared_ptr<QMPlayer> QMSoundDocument::player() const { return _playback->player(); }

/// An empty document doesn't count as edited, since nothing can be lost.
bool QMSoundDocument::isEdited() const {
    const bool isBlank =
        _createdEmpty && length() == 0 && _markers->markers().empty() && _metadata == _firstMetadata;
    return (Document::isEdited() && !isBlank) || isWorking();
}

bool QMSoundDocument::isWorking() const {
    return std::ranges::any_of(_commands, [](const auto &commands) { return commands->isWorking(); });
}

bool QMSoundDocument::isUntouched() const {
    return _createdEmpty && _ready && path().isEmpty() && !Document::isEdited() && !isWorking();
}

void QMSoundDocument::close() {
    const auto self = shared_from_this();
    if (_reading)
        _reading->cancel();
    _playback->stop();
    _accessController->cancelAllTasks();
    Document::close();
    for (const auto &track : Tracks(_tracks))
        detach(track);
    _currentTrack = nullptr;
    _undoManager->clear();
}

void QMSoundDocument::finishWork(const Answer &finished) { finishWork(0, finished); }

/// Finishes the work of all commands, one after the other, until one of them refuses.
void QMSoundDocument::finishWork(size_t next, const Answer &finished) {
    if (next == _commands.size())
        return finished(true);
    _commands[next]->finishWork([=, this, self = shared_from_this()](bool isFinished) {
        isFinished ? finishWork(next + 1, finished) : finished(false);
    });
}

void QMSoundDocument::registerUndo(const QString &name, const platform::Job &reverse) {
    _undoManager->add(reverse);
    _undoManager->setName(name);
}

// --- Tracks

int QMSoundDocument::indexOf(const std::shared_ptr<QMTrack> &track) const {
    const auto found = std::ranges::find(_tracks, track);
    return found == _tracks.end() ? -1 : int(found - _tracks.begin());
}

void QMSoundDocument::setCurrentTrack(const std::shared_ptr<QMTrack> &track) {
    _trackChoices += track != _currentTrack;
    showAsCurrent(track);
}

void QMSoundDocument::showAsCurrent(const std::shared_ptr<QMTrack> &track) {
    if (track == _currentTrack)
        return;
    _currentTrack = track;
    Q_EMIT currentTrackChanged();
}

void QMSoundDocument::attach(const std::shared_ptr<QMTrack> &track, int index) {
    track->setUndoManager(_undoManager);
    track->setAccessController(_accessController);
    Notifications::observe(this, QMSound::Changed, track->sound(), &QMSoundDocument::followSound);
    Notifications::observe(this, QMSound::SelectionChanged, track->sound(),
                           &QMSoundDocument::followSelection);
    Notifications::observe(this, QMTrack::OffsetChanged, track, &QMSoundDocument::followSound);
    Notifications::observe(this, QMTrack::Swapped, track, &QMSoundDocument::followSwap);
    Notifications::observe(this, QMTrack::EffectsChanged, track, &QMSoundDocument::followEffects);
    _tracks.insert(_tracks.begin() + index, track);
    Q_EMIT trackAdded(track, index);
    announceChange();
}

/// Returns the index that the track had.
int QMSoundDocument::detach(const std::shared_ptr<QMTrack> &track) {
    const int index = indexOf(track);
    _tracks.erase(_tracks.begin() + index);
    track->setUndoManager(nullptr);
    track->setAccessController(std::make_shared<QMAccessController>());
    Notifications::ignore(this, QMSound::Changed, track->sound());
    Notifications::ignore(this, QMSound::SelectionChanged, track->sound());
    Notifications::ignore(this, QMTrack::OffsetChanged, track);
    Notifications::ignore(this, QMTrack::Swapped, track);
    Notifications::ignore(this, QMTrack::EffectsChanged, track);
    Q_EMIT trackRemoved(track);
    announceChange();
    return index;
}

void QMSoundDocument::addTrack(const std::shared_ptr<QMTrack> &track) {
    addTrack(track, int(_tracks.size()));
}

void QMSoundDocument::addTrack(const std::shared_ptr<QMTrack> &track, int index) {
    registerUndo(tr("Add Track"), [this, track] { removeTrack(track); });
    attach(track, index);
    if (!isUserElsewhere())
        showAsCurrent(track);
}

void QMSoundDocument::removeTrack(const std::shared_ptr<QMTrack> &track) {
    _playback->stop();
    const int index = detach(track);
    registerUndo(tr("Delete Track"), [this, track, index] { addTrack(track, index); });
    if (track == _currentTrack)
        showAsCurrent(_tracks.empty() ? nullptr : _tracks.back());
    if (_tracks.empty())
        close();
}

void QMSoundDocument::moveTrack(const std::shared_ptr<QMTrack> &track, int index) {
    const int old = indexOf(track);
    if (index == old)
        return;
    registerUndo(tr("Move Track"), [this, track, old] { moveTrack(track, old); });
    _tracks.erase(_tracks.begin() + old);
    _tracks.insert(_tracks.begin() + index, track);
    Q_EMIT trackMoved(track, index);
}

void QMSoundDocument::replaceTracks(const Tracks &old, const Tracks &tracks, const QString &undoName) {
    _playback->stop();
    const auto current = _currentTrack;
    registerUndo(undoName, [=, this] {
        replaceTracks(tracks, old);
        setCurrentTrack(current);
    });
    int index = int(_tracks.size());
    for (const auto &track : old)
        index = std::min(index, detach(track));
    for (const auto &track : tracks)
        attach(track, index++);
    // A converted track has a selection from the conversion, and one that undo brings back has its own.
    const bool isNew = !_undoManager->isUndoing() && !_undoManager->isRedoing();
    const auto selectSame = [isNew](const QMSound &before, QMSound &sound) {
        const QMSoundSelection selection = before.safeSelection();
        if (isNew && &before != &sound && before.quality().rate() == sound.quality().rate())
            sound.setSafeSelection({selection.start(), selection.end()});
    };
    for (size_t i = 0; i < std::min(old.size(), tracks.size()); i++)
        selectSame(*old[i]->sound(), *tracks[i]->sound());
    if (indexOf(current) >= 0 || tracks.empty())
        return;
    const auto place = size_t(std::ranges::find(old, current) - old.begin());
    const auto &successor = tracks[std::min(place, tracks.size() - 1)];
    if (current)
        selectSame(*current->sound(), *successor->sound());
    showAsCurrent(successor);
}

void QMSoundDocument::setTracks(const Tracks &tracks, const QMMarkerList::Markers &markers, int bits) {
    _markers->replaceMarkersWith(markers);
    setBits(bits);
    replaceTracks(Tracks(_tracks), tracks, tr("Change Characteristics"));
}

void QMSoundDocument::shiftTrack(const std::shared_ptr<QMTrack> &track, int64_t frames) {
    int64_t earliest = track->offset() + frames;
    for (const auto &other : _tracks)
        if (other != track)
            earliest = std::min(earliest, other->offset());
    for (const auto &each : _tracks)
        each->changeOffset(each->offset() + (each == track ? frames : 0) - earliest);
    if (_tracks.size() > 1) {
        QMMarkerList::Markers markers = _markers->markers();
        for (QMMarker &marker : markers)
            marker.position = std::max<int64_t>(marker.position - earliest, 0);
        _markers->replaceMarkersWith(markers);
    }
    _undoManager->setName(tr("Shift Track"));
}

void QMSoundDocument::copyTrack(const std::shared_ptr<QMTrack> &track, int index) {
    workInBackground(tr("Copy track"), [=, this, rate = rate(), bytes = bytes()](QMProcessing &task) {
        const QMSoundQuality quality(rate, bytes, track->sound()->quality().channels());
        if (const auto copy = track->duplicateTrack()->convertToQuality(quality, &task))
            platform::inMain([&] { addTrack(*copy, std::min(index, int(_tracks.size()))); });
    });
}

// --- Changes of tracks

int64_t QMSoundDocument::length() const { return timelineLength(_tracks); }

void QMSoundDocument::followSound(const Notice &) { announceChange(); }

void QMSoundDocument::followSelection(const Notice &) { Q_EMIT selectionChanged(); }

/// Moves the markers along with the sound on which they stand.
void QMSoundDocument::followSwap(const Notice &notice) {
    if (notice.object != markerTrack(_tracks, notice.object))
        return;
    const auto edit = notice.details.value<QMTrackEdit>();
    if (!edit.swaps.front().inAllTracks)
        // Markers in the edited range may belong to another track.
        edit.moveMarkers(*_markers, _tracks.size() > 1);
    for (const QMTrackSwap &swap : edit.swaps) {
        if (swap.range.start() == 0 && !swap.wasEmpty && !swap.sameSound &&
            _metadata.contains(key::TimeReference))
            moveTimeReference(double(swap.range.length() - swap.newLength) / rate());
        if (QVariantMap moved = _metadata; moveLoops(moved, swap.range, swap.newLength, rate()))
            setFacts(moved);
    }
}

/// Sets metadata that describes the sound, and that therefore belongs to the undo step of an edit.
void QMSoundDocument::setFacts(const QVariantMap &metadata) {
    _undoManager->addForMetadata(
        [this, back = changesBetween(metadata, _metadata)] { setFacts(withChanges(_metadata, back)); });
    _metadata = metadata;
}

/// Moves the time at which the sound began, in seconds after midnight.
void QMSoundDocument::moveTimeReference(double seconds) {
    _metadata[key::TimeReference] = _metadata[key::TimeReference].toDouble() + seconds;
    _undoManager->addForMetadata([this, seconds] { moveTimeReference(-seconds); });
}

void QMSoundDocument::followEffects(const Notice &) { _undoManager->countContentChange(); }

void QMSoundDocument::followSettings(const Notice &notice) {
    if (notice.name == "QMUndoDepth")
        _undoManager->setLevels(int(UserDefaults::standard().integer("QMUndoDepth")));
    else
        announceChange();
}

/// Emits the signals once for all changes until the main thread is free again.
void QMSoundDocument::announceChange() {
    if (std::exchange(_willAnnounce, true))
        return;
    platform::inMainAfter(0, [weak = weak_from_this()] {
        const auto self = std::static_pointer_cast<QMSoundDocument>(weak.lock());
        if (!self)
            return;
        self->_willAnnounce = false;
        Q_EMIT self->changed();
    });
}

// --- Properties

double QMSoundDocument::rate() const {
    return _tracks.empty() ? 44100 : _tracks.back()->sound()->quality().rate();
}

int QMSoundDocument::bytes() const {
    return _tracks.empty() ? 2 : _tracks.back()->sound()->quality().bytes();
}

int QMSoundDocument::bits() const { return _metadata.value(key::BitDepth, bytes() * 8).toInt(); }

void QMSoundDocument::setBits(int bits) {
    if (bits == this->bits())
        return;
    registerUndo(tr("Change Characteristics"), [this, before = this->bits()] { setBits(before); });
    _metadata[key::BitDepth] = bits;
    announceChange();
}

/// Returns text like "24 Bit / 48.0 kHz", with more decimals only if the rate has them.
QString QMSoundDocument::qualityText() const {
    const bool isShort = std::abs(std::remainder(rate(), 100)) < 0.5;
    const int decimals = isShort ? 1 : int(QLocale::FloatingPointShortest);
    return tr("%1 Bit / %2 kHz")
        .arg(bits())
        .arg(platform::numberLocale().toString(rate() / 1000, 'f', decimals));
}

float QMSoundDocument::beats() const {
    const QVariant beats = _metadata.value(key::Beats);
    return beats.isValid() ? beats.toFloat() : float(UserDefaults::standard().number("QMDefaultRythm"));
}

void QMSoundDocument::setBeats(float beats) {
    if (beats == this->beats())
        return;
    _metadata[key::Beats] = beats;
    for (const auto &track : _tracks)
        track->metadata()->setValue(key::Beats, beats);
    ++_tempoChanges;
    noteChange();
    announceChange();
}

void QMSoundDocument::setMetadata(const QVariantMap &metadata) {
    _metadata = metadata;
    announceChange();
}

void QMSoundDocument::setUndoMetadata(const QVariantMap &metadata) {
    if (metadata == _metadata)
        return;
    // Undoes only these changes, because a save may have changed the settings of formats.
    _undoManager->addForMetadata([this, back = changesBetween(metadata, _metadata)] {
        setUndoMetadata(withChanges(_metadata, back));
    });
    _undoManager->setName(tr("Change Metadata"));
    setMetadata(metadata);
}

// --- Edits

struct QMSoundDocument::Given {
    std::vector<std::pair<std::shared_ptr<QMSound>, std::shared_ptr<const QMSavedSelection>>> selections;
    int64_t trackChoices;
};

auto QMSoundDocument::given() const -> std::shared_ptr<const Given> {
    const auto given = std::make_shared<Given>();
    for (const auto &track : _tracks)
        given->selections.emplace_back(track->sound(), track->sound()->saveSelection());
    given->trackChoices = _trackChoices;
    return given;
}

void QMSoundDocument::startWork(const std::shared_ptr<const Given> &given) {
    _given = given;
    for (const auto &[sound, selection] : given->selections)
        sound->startWork(selection);
}

void QMSoundDocument::stopWork() {
    for (const auto &[sound, selection] : std::exchange(_given, nullptr)->selections)
        sound->stopWork();
}

bool QMSoundDocument::isUserElsewhere() const {
    const auto isChosen = [](const auto &each) { return each.first->isChosenSince(); };
    return _given &&
           (_given->trackChoices != _trackChoices || std::ranges::any_of(_given->selections, isChosen));
}

void QMSoundDocument::workInBackground(const QString &taskName,
                                       const std::function<void(QMProcessing &)> &work) {
    const auto task = QMTaskController::taskWithName(taskName);
    task->showIn(window());
    _accessController->joinLine(task); // keeps edits in their order
    platform::async([this, self = shared_from_this(), task, work, given = given()] {
        const auto ended = qScopeGuard([&] {
            task->stopTask();
            platform::inMain([&] { _undoManager->breakGroup(); });
        });
        if (!_accessController->accessWithTask(task))
            return;
        const auto access = _accessController->autoreleaseAccess();
        platform::inMain([&] { startWork(given); });
        const auto worked = qScopeGuard([&] { platform::inMain([&] { stopWork(); }); });
        work(*task);
    });
}

void QMSoundDocument::tell(const platform::Result<> &done) {
    if (!done)
        platform::inMainAsync([self = shared_from_this(), error = done.error()] {
            QMErrorPresenter::presentError(error, self->window());
        });
}

void QMSoundDocument::editInBackground(const std::shared_ptr<QMTrack> &track, const QString &taskName,
                                       const Edit &edit, bool showsSelection) {
    workInBackground(taskName, [=, this, selection = track->sound()->saveSelection()](QMProcessing &task) {
        // An edit that ran before this one may have replaced the track.
        if (!platform::inMain([&] { return indexOf(track) >= 0; }))
            return;
        const QMSoundSelection range = track->sound()->startWork(selection);
        track->sound()->offerSelection(range);
        tell(edit(track, range, task));
        if (showsSelection && !platform::inMain([&] { return isUserElsewhere(); }))
            platform::inMainAsync([this, self = shared_from_this()] { Q_EMIT selectionWanted(); });
    });
}

void QMSoundDocument::editAtOnce(const std::shared_ptr<QMTrack> &track, const QString &taskName,
                                 const Edit &edit, bool showsSelection) {
    if (indexOf(track) < 0)
        return;
    const int channels = track->sound()->quality().channels();
    const QMSoundSelection range = track->sound()->selection();
    const bool selectsAll = range.numberSelected(channels) == channels;
    const auto task = std::make_shared<QMTaskController>();
    if (!selectsAll || !_accessController->accessWithTask(task))
        return editInBackground(track, taskName, edit, showsSelection);
    const auto ended = qScopeGuard([&] {
        _accessController->releaseAccess();
        _undoManager->breakGroup();
    });
    tell(edit(track, range, *task));
    if (showsSelection)
        Q_EMIT selectionWanted();
}

void QMSoundDocument::ask(QMSettingsDialog *dialog, const Answered &answered) {
    const auto finished = [=, weak = weak_from_this()](QMSettingsDialog::Answer answer) {
        const auto self = std::static_pointer_cast<QMSoundDocument>(weak.lock());
        if (answer == QMSettingsDialog::OK && self)
            answered(*self, dialog->settings());
    };
    dialog->runModalWithParent(window(), finished);
}

platform::CommandTarget *QMSoundDocument::nextTarget() const { return _commands.front().get(); }

#include "moc_QMSoundDocument.cpp"
