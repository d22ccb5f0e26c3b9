#include "app/recording/QMSoundRecordController.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/recording/QMSoundRecorderDocument.h"
#include "app/recording/RecordPanel.h"
#include "app/recording/TakeDocuments.h"
#include "framework/dialogs/QMDocumentModalSession.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMUndoManager.h"
#include "platform/system/UserDefaults.h"

#include <QScopeGuard>
#include <algorithm>

using namespace std::chrono_literals;
using platform::Result;
using platform::UserDefaults;

static constexpr int64_t ShortestToPlay = 10000; ///< frames of a track that is alone

enum RecordType { IntoTrack = 1, IntoNewTrack, IntoNewFile }; ///< as the user defaults store it

/// What was recorded, on its way into the document.
struct QMSoundRecordController::Recorded {
    QMSoundData data;
    QMMarkerList::Markers markers;           ///< counted from its first frame
    std::vector<TakePlaces::Stretch> places; ///< for a new track
    std::vector<Document::Answer> whenDone = {};
    bool isPlaced = false;

    Recorded(const Take &take, const std::vector<TakePlaces::Stretch> &places) :
        data(take.data()), markers(take.markers()), places(places) {}
    ~Recorded() {
        platform::inMainAfter(0, [data = data, markers = markers, whenDone = whenDone, isPlaced = isPlaced] {
            if (!isPlaced && data.length() > 0)
                QMSoundDocument::documentFromTracks({QMTrack::trackForSound(QMSound::soundWithData(data))},
                                                    tr("New Recording"), {}, markers);
            for (const Document::Answer &done : whenDone)
                done(true);
        });
    }
};

QMSoundRecordController::QMSoundRecordController(QMSoundDocument &document) : QMDocumentCommands(document) {
    _delay.setSingleShot(true);
    connect(&_delay, &QTimer::timeout, this, &QMSoundRecordController::goOn);
    connect(&_comparing, &QTimer::timeout, this, [this] {
        if (_recorder->isRecording())
            _playAlong->compareWith(*_recorder);
    });
    connect(&document, &Document::closed, this, &QMSoundRecordController::rescue);
    UserDefaults::standard().observe(this, "QMPlayThroughDirect",
                                     &QMSoundRecordController::followPlayThrough);
}

QMSoundRecordController::~QMSoundRecordController() = default;

const platform::CommandTable &QMSoundRecordController::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("recordSound:", &QMSoundRecordController::record)
                                  .add("recordSoundToTrack:", &QMSoundRecordController::recordToTrack)
                                  .add("recordGeneric:", &QMSoundRecordController::recordGeneric);
    return table;
}

bool QMSoundRecordController::validate(platform::CommandItem &item) {
    const bool canRecord = !_recorder && _document.currentTrack();
    if (item.command != "recordGeneric:")
        return canRecord;
    const int64_t last = UserDefaults::standard().integer("QMRecordType");
    item.checked = item.tag == last;
    return canRecord || (item.tag > 0 ? item.tag : last) == IntoNewFile;
}

/// As the user did it last, or wants it from now on.
void QMSoundRecordController::recordGeneric(const platform::CommandItem &item) {
    UserDefaults &defaults = UserDefaults::standard();
    if (item.tag > 0)
        defaults.setValue("QMRecordType", item.tag);
    switch (defaults.integer("QMRecordType")) {
    case IntoNewTrack:
        return recordToTrack();
    case IntoNewFile:
        return QMSoundRecorderDocument::recordSoundToFile();
    default:
        record();
    }
}

// --- Recording

void QMSoundRecordController::record() { begin(false); }
void QMSoundRecordController::recordToTrack() { begin(true); }

void QMSoundRecordController::begin(bool intoNewTrack) {
    _document.playback().stop();
    _isForNewTrack = intoNewTrack;
    _isEnding = false;
    _keeps = true;
    _track = _document.currentTrack();
    _selection = _track->sound()->saveSelection();
    _offset = std::max<int64_t>(_track->sound()->safeSelection().start(), 0);

    _recorder = std::make_unique<QMSoundRecorder>();
    connect(_recorder.get(), &QMSoundRecorder::ended, this, &QMSoundRecordController::takeEnded);
    connect(_recorder.get(), &QMSoundRecorder::windowWanted, &_document, &Document::showWindow);
    const QMSoundQuality quality = _track->sound()->quality();
    _recorder->setQuality(quality);
    _recorder->setConfiguration(quality.channels() == 1 ? QMRecorderSource::Mono : QMRecorderSource::Stereo);
    _recorder->setInputDevice(defaultDevice(QMChannelMap::Input));
    followPlayThrough({});
    (void)_recorder->startRunning(); // the panel tells of an input that can't be heard

    const bool hasTracksToPlay = _document.tracks().size() > 1 || _document.length() >= ShortestToPlay;
    if (intoNewTrack && hasTracksToPlay) {
        _playAlong = std::make_unique<PlayAlong>(_document, _offset);
        _comparing.start(21ms);
    }
    if (UserDefaults::standard().integer("QMRecordImmediately") != 0)
        _delay.start(1s);
    Q_EMIT _document.editedChanged();
    if (QWidget *window = _document.window())
        _panel = new QMDocumentModalSession(*window, new RecordPanel(*this));
}

void QMSoundRecordController::followPlayThrough(const platform::Notice &) {
    if (_recorder)
        _recorder->setPlayThrough(UserDefaults::standard().boolean("QMPlayThroughDirect"));
}

void QMSoundRecordController::togglePause() {
    if (!willStart())
        return goOn();
    _delay.stop();
    Q_EMIT changed();
}

/// Or pauses.
void QMSoundRecordController::goOn() {
    if (_recorder->isRecording())
        _recorder->togglePause();
    else
        _recorder->startRecording();
    if (_playAlong)
        _recorder->isPaused() ? _playAlong->pause() : _playAlong->start();
}

bool QMSoundRecordController::hasRecorded() const {
    return _recorder && _recorder->isRecording() && _recorder->currentLength() > places().front().start;
}

std::vector<TakePlaces::Stretch> QMSoundRecordController::places() const {
    const Take &take = *_recorder->take();
    return (_playAlong ? _playAlong->places() : TakePlaces(_offset)).stretches(take.length(), take.joints());
}

// --- Ending

void QMSoundRecordController::stop() { finish(true); }

void QMSoundRecordController::cancel() {
    if (!hasRecorded())
        return finish(false);
    const auto answered = [this, recorder = QPointer(_recorder.get())](QMErrorPresenter::Answer answer) {
        if (answer == QMErrorPresenter::Second && recorder && recorder == _recorder.get())
            finish(false);
    };
    QMErrorPresenter::showInfo({.message = tr("Are you sure that you want to cancel the recording?"),
                                .description = tr("All will be lost."),
                                .buttons = {tr("Keep recording"), tr("Cancel recording")},
                                .escape = QMErrorPresenter::First},
                               _document.window(), answered);
}

void QMSoundRecordController::finish(bool keeps) {
    if (!_recorder)
        return;
    _isEnding = true;
    _keeps = keeps;
    _delay.stop();
    if (_panel)
        _panel->finish();
    if (_playAlong)
        _playAlong->stop();
    if (_recorder->isRecording())
        _recorder->stopRecording(); // its last frames are on their way
    else
        clear();
}

void QMSoundRecordController::takeEnded(const std::shared_ptr<Take> &take,
                                        const std::optional<platform::Error> &error) {
    if (error)
        QMErrorPresenter::showMessage(QMSoundRecorder::textForFailure(), error->text, _document.window());
    if (_panel)
        _panel->finish();
    if (_playAlong)
        _playAlong->stop();
    if (_keeps) {
        noteWhenSaved(*take, _document);
        keep();
    }
    clear();
}

/// The recorder may be telling just now.
void QMSoundRecordController::clear() {
    _delay.stop();
    _comparing.stop();
    _playAlong.reset();
    _recorder->disconnect(this);
    _recorder.release()->deleteLater();
    _track.reset();
    _selection.reset();
    Q_EMIT _document.editedChanged();
    for (const Document::Answer &finished : std::exchange(_whenFinished, {}))
        finished(true);
}

/// The document may close by itself, without a question.
void QMSoundRecordController::rescue() {
    if (!_recorder)
        return;
    _recorder->stopRunning(); // with its last frames
    if (_keeps && _recorder->take())
        recorded(); // finds no place
    clear();
}

bool QMSoundRecordController::isWorking() const { return _recorder || !_recorded.expired(); }

void QMSoundRecordController::finishWork(const Document::Answer &finished) {
    if (const auto recorded = _recorded.lock()) {
        recorded->whenDone.push_back(finished);
        return;
    }
    if (!_recorder)
        return finished(true);
    if (_isEnding || !hasRecorded()) {
        _whenFinished.push_back(finished);
        return finish(_isEnding && _keeps);
    }
    const auto answered = [this, finished, document = _document.shared_from_this()](auto answer) {
        if (answer != QMErrorPresenter::Second)
            return finished(false);
        stop();
        finishWork(finished);
    };
    QMErrorPresenter::showInfo({.message = tr("A recording is running"),
                                .description = tr("It ends when you close the document."),
                                .buttons = {tr("Keep Recording"), tr("Stop Recording")},
                                .escape = QMErrorPresenter::First},
                               _document.window(), answered);
}

// --- Into the document

auto QMSoundRecordController::recorded() -> std::shared_ptr<Recorded> {
    auto recorded = std::make_shared<Recorded>(*_recorder->take(), places());
    recorded->whenDone = std::exchange(_whenFinished, {});
    _recorded = recorded;
    return recorded;
}

void QMSoundRecordController::keep() {
    const auto recorded = this->recorded();
    if (recorded->data.length() == 0)
        return;
    if (_isForNewTrack)
        return addTrack(recorded);
    const auto edit = [=, this, begun = _selection](const std::shared_ptr<QMTrack> &track,
                                                    const QMSoundSelection &,
                                                    QMProcessing &task) -> Result<> {
        const auto sound = track->sound();
        const QMSoundSelection range = sound->startWork(begun);
        const bool wasEmpty = sound->length() == 0;
        sound->startUndoSequence(); // with the markers
        const auto ended = qScopeGuard([&] {
            sound->stopUndoSequence(tr("Recording"));
            sound->stopWork();
        });
        if (Result<> put = track->paste(range, {.data = recorded->data}, &task); !put)
            return put;
        recorded->isPlaced = true;
        platform::inMain([&] { showRecorded(*track, recorded->markers, wasEmpty); });
        return {};
    };
    const int channels = _track->sound()->quality().channels();
    if (_selection->range.numberSelected(channels) == channels)
        _document.editAtOnce(_track, tr("Copy Recording"), edit);
    else
        _document.editInBackground(_track, tr("Copy Recording"), edit);
}

/// It is what is selected in the track.
void QMSoundRecordController::showRecorded(const QMTrack &track, QMMarkerList::Markers markers,
                                           bool wasEmpty) {
    const QMSoundSelection range = track.sound()->safeSelection();
    for (QMMarker &marker : markers)
        marker.position += range.start();
    _document.markers()->addMarkers(markers);
    const bool isWanted = !track.sound()->isChosenSince() &&
                          (wasEmpty || UserDefaults::standard().boolean("QMUpdateDisplayAfterRecording"));
    if (isWanted)
        Q_EMIT _document.pasted();
    if (UserDefaults::standard().boolean("QMSelectAfterRecording"))
        return;
    track.sound()->setSafeSelection({range.end(), range.end()});
    if (isWanted) // the place where the next one begins
        Q_EMIT _document.selectionWanted();
}

void QMSoundRecordController::addTrack(const std::shared_ptr<Recorded> &recorded) {
    const auto edit = [=, this, offset = _offset](const auto &, const QMSoundSelection &,
                                                  QMProcessing &task) -> Result<> {
        const QMSoundData sound = laidOut(recorded->data, recorded->places, offset, &task);
        if (task.cancelled())
            return platform::Error::cancelled();
        if (sound.length() > 0)
            platform::inMain([&] { putTrack(sound, offset, *recorded); });
        recorded->isPlaced = true;
        return {};
    };
    const bool isQuick =
        std::ranges::all_of(recorded->places, [](const auto &place) { return place.drift == 0; });
    if (isQuick)
        _document.editAtOnce(_track, tr("Copy Recording"), edit);
    else
        _document.editInBackground(_track, tr("Copy Recording"), edit);
}

void QMSoundRecordController::putTrack(const QMSoundData &sound, int64_t offset, const Recorded &recorded) {
    const auto blank =
        _document.tracks().size() == 1 && _document.length() == 0 ? _document.tracks().front() : nullptr;
    const auto track = QMTrack::trackForSound(QMSound::soundWithData(sound));
    track->setOffset(offset);
    _document.addTrack(track);
    if (blank)
        _document.removeTrack(blank);
    QMMarkerList::Markers markers = recorded.markers;
    for (QMMarker &marker : markers)
        marker.position = placeOf(marker.position, recorded.places);
    _document.markers()->addMarkers(markers);
    _document.undoManager()->setName(tr("Record sound"));
    _document.playback().controller().setPlayerPos(offset + sound.length());
}

#include "moc_QMSoundRecordController.cpp"
