#include "app/recording/QMSoundRecordController.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/recording/PlayAlong.h"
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

#include <QPointer>
#include <QScopeGuard>
#include <QTimer>
#include <algorithm>

using namespace std::chrono_literals;
using platform::Result;
using platform::UserDefaults;

/// Tracks are played during a recording if there are several, or if the document is at least this long.
static constexpr int64_t ShortestToPlay = 10000;

enum RecordType { IntoTrack = 1, IntoNewTrack, IntoNewFile }; ///< as stored in the user defaults

/// A recording into a document, from the command until its last frames have arrived.
class QMSoundRecordController::Recording : public QObject {
public:
    Recording(QMSoundDocument &document, bool isForNewTrack);

    /// Starts listening and prepares the tracks that will play. If the user prefers that, the recording
    /// begins by itself.
    void open(QMSoundDocument &document);
    /// Begins, pauses or continues the recording.
    void beginOrTogglePause();
    /// Stops the playing tracks and the automatic beginning.
    void stopOthers();
    void closePanel() {
        if (panel)
            panel->finish();
    }

    bool hasRecorded() const {
        return recorder.isRecording() && recorder.currentLength() > places().front().start;
    }
    std::vector<TakePlaces::Stretch> places() const;

    const bool isForNewTrack;
    const std::shared_ptr<QMTrack> track;                    ///< the track that was current
    const std::shared_ptr<const QMSavedSelection> selection; ///< the selection in that track
    const int64_t offset;                                    ///< the beginning of a new track

    QMSoundRecorder recorder;
    QTimer delay; ///< runs until the recording begins by itself
    QPointer<QMDocumentModalSession> panel;
    bool isEnding = false;                      ///< the last frames are on their way
    bool keeps = true;                          ///< whether the user wants to keep the recording
    std::vector<Document::Answer> whenFinished; ///< called when the recording has ended

private:
    std::unique_ptr<PlayAlong> _playAlong; ///< null if no tracks are played
    QTimer _comparing;
};

QMSoundRecordController::Recording::Recording(QMSoundDocument &document, bool isForNewTrack) :
    isForNewTrack(isForNewTrack),
    track(document.currentTrack()),
    selection(track->sound()->saveSelection()),
    offset(std::max<int64_t>(track->sound()->safeSelection().start(), 0)) {
    const QMSoundQuality quality = track->sound()->quality();
    recorder.setQuality(quality);
    recorder.setConfiguration(quality.channels() == 1 ? QMRecorderSource::Mono : QMRecorderSource::Stereo);
    recorder.setInputDevice(defaultDevice(QMChannelMap::Input));
    delay.setSingleShot(true);
    connect(&delay, &QTimer::timeout, this, &Recording::beginOrTogglePause);
    connect(&_comparing, &QTimer::timeout, this, [this] {
        if (recorder.isRecording())
            _playAlong->compareWith(recorder);
    });
}

void QMSoundRecordController::Recording::open(QMSoundDocument &document) {
    (void)recorder.startRunning(); // the panel shows problems of the input
    const bool hasTracksToPlay = document.tracks().size() > 1 || document.length() >= ShortestToPlay;
    if (isForNewTrack && hasTracksToPlay) {
        _playAlong = std::make_unique<PlayAlong>(document, offset);
        _comparing.start(21ms);
    }
    if (UserDefaults::standard().integer("QMRecordImmediately") != 0)
        delay.start(1s);
}

void QMSoundRecordController::Recording::beginOrTogglePause() {
    if (recorder.isRecording())
        recorder.togglePause();
    else
        recorder.startRecording();
    if (_playAlong)
        recorder.isPaused() ? _playAlong->pause() : _playAlong->start();
}

void QMSoundRecordController::Recording::stopOthers() {
    delay.stop();
    _comparing.stop();
    if (_playAlong)
        _playAlong->stop();
}

std::vector<TakePlaces::Stretch> QMSoundRecordController::Recording::places() const {
    const Take &take = *recorder.take();
    return (_playAlong ? _playAlong->places() : TakePlaces(offset)).stretches(take.length(), take.joints());
}

/// A finished recording on its way into the document. The edit that puts it there owns it, and may be
/// cancelled or never begin.
struct QMSoundRecordController::Delivery {
    /// Opens the recording as a new document, unless it has come into its own one.
    ~Delivery();

    QMSoundData data;
    QMMarkerList::Markers markers;              ///< counted from the recording's first frame
    std::vector<TakePlaces::Stretch> places;    ///< for a new track
    std::vector<Document::Answer> whenFinished; ///< called at the end
    bool isPlaced = false;                      ///< whether the document has it
};

QMSoundRecordController::Delivery::~Delivery() {
    platform::inMainAfter(0, [data = std::move(data), markers = std::move(markers),
                              whenFinished = std::move(whenFinished), isPlaced = isPlaced] {
        if (!isPlaced && data.length() > 0)
            QMSoundDocument::documentFromTracks({QMTrack::trackForSound(QMSound::soundWithData(data))},
                                                tr("New Recording"), {}, markers);
        for (const Document::Answer &finished : whenFinished)
            finished(true);
    });
}

QMSoundRecordController::QMSoundRecordController(QMSoundDocument &document) : QMDocumentCommands(document) {
    connect(&document, &Document::closed, this, &QMSoundRecordController::rescue);
    UserDefaults::standard().observe(this, "QMPlayThroughDirect",
                                     &QMSoundRecordController::followPlayThrough);
}

QMSoundRecordController::~QMSoundRecordController() = default;

QMSoundRecorder *QMSoundRecordController::recorder() const {
    return _recording ? &_recording->recorder : nullptr;
}

QMMarkerList::Markers QMSoundRecordController::markersBefore() const {
    return _document.markers()->markersFrom(0, _recording->offset);
}

bool QMSoundRecordController::willStart() const { return _recording && _recording->delay.isActive(); }

const platform::CommandTable &QMSoundRecordController::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("recordSound:", &QMSoundRecordController::record)
                                  .add("recordSoundToTrack:", &QMSoundRecordController::recordToTrack)
                                  .add("recordGeneric:", &QMSoundRecordController::recordGeneric);
    return table;
}

bool QMSoundRecordController::validate(platform::CommandItem &item) {
    const bool canRecord = !_recording && _document.currentTrack();
    if (item.command != "recordGeneric:")
        return canRecord;
    const int64_t last = UserDefaults::standard().integer("QMRecordType");
    item.checked = item.tag == last;
    return canRecord || (item.tag > 0 ? item.tag : last) == IntoNewFile;
}

/// Records in the chosen way, or else in the way that was chosen last.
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
    _recording = std::make_unique<Recording>(_document, intoNewTrack);
    QMSoundRecorder &recorder = _recording->recorder;
    connect(&recorder, &QMSoundRecorder::ended, this, &QMSoundRecordController::takeEnded);
    followPlayThrough({});
    _recording->open(_document);
    Q_EMIT _document.editedChanged();
    if (QWidget *window = _document.window())
        _recording->panel = new QMDocumentModalSession(*window, new RecordPanel(*this));
}

void QMSoundRecordController::followPlayThrough(const platform::Notice &) {
    if (_recording)
        _recording->recorder.setPlayThrough(UserDefaults::standard().boolean("QMPlayThroughDirect"));
}

void QMSoundRecordController::togglePause() {
    if (!willStart())
        return _recording->beginOrTogglePause();
    _recording->delay.stop();
    Q_EMIT changed();
}

// --- Ending

void QMSoundRecordController::stop() { end(true); }

void QMSoundRecordController::cancel() {
    if (!_recording || !_recording->hasRecorded())
        return end(false);
    const auto answered = [this, recording = QPointer(_recording.get())](QMErrorPresenter::Answer answer) {
        if (answer == QMErrorPresenter::Second && recording && recording == _recording.get())
            end(false);
    };
    QMErrorPresenter::showInfo({.message = tr("Are you sure that you want to cancel the recording?"),
                                .description = tr("All will be lost."),
                                .buttons = {tr("Keep recording"), tr("Cancel recording")},
                                .escape = QMErrorPresenter::First},
                               _document.window(), answered);
}

void QMSoundRecordController::end(bool keeps) {
    if (!_recording)
        return;
    _recording->isEnding = true;
    _recording->keeps = keeps;
    _recording->closePanel();
    _recording->stopOthers();
    if (_recording->recorder.isRecording())
        _recording->recorder.stopRecording(); // its last frames are on their way
    else
        clear();
}

void QMSoundRecordController::takeEnded(const std::shared_ptr<Take> &take,
                                        const std::optional<platform::Error> &error) {
    if (error)
        QMErrorPresenter::showMessage(QMSoundRecorder::textForFailure(), error->text, _document.window());
    _recording->closePanel();
    _recording->stopOthers();
    if (_recording->keeps) {
        noteWhenSaved(*take, _document);
        const auto delivery = makeDelivery();
        _delivery = delivery;
        if (delivery->data.length() > 0)
            _recording->isForNewTrack ? addAsTrack(delivery) : pasteIntoTrack(delivery);
    }
    clear();
}

/// Ends the recording. The object is deleted later, because this may be called from the recorder's signal.
void QMSoundRecordController::clear() {
    Recording *recording = _recording.release();
    recording->stopOthers();
    recording->recorder.disconnect(this);
    recording->deleteLater();
    Q_EMIT _document.editedChanged();
    for (const Document::Answer &finished : std::exchange(recording->whenFinished, {}))
        finished(true);
}

/// Saves the recording if the document closes without asking.
void QMSoundRecordController::rescue() {
    if (!_recording)
        return;
    _recording->recorder.stopRunning(); // waits for the last frames
    if (_recording->keeps && _recording->recorder.take())
        makeDelivery(); // becomes a document of its own, since no edit takes it
    clear();
}

bool QMSoundRecordController::isWorking() const { return _recording || !_delivery.expired(); }

void QMSoundRecordController::finishWork(const Document::Answer &finished) {
    if (const auto delivery = _delivery.lock()) {
        delivery->whenFinished.push_back(finished);
        return;
    }
    if (!_recording)
        return finished(true);
    if (_recording->isEnding || !_recording->hasRecorded()) {
        _recording->whenFinished.push_back(finished);
        return end(_recording->isEnding && _recording->keeps);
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

auto QMSoundRecordController::makeDelivery() -> std::shared_ptr<Delivery> {
    const Take &take = *_recording->recorder.take();
    return std::make_shared<Delivery>(take.data(), take.markers(), _recording->places(),
                                      std::exchange(_recording->whenFinished, {}));
}

void QMSoundRecordController::pasteIntoTrack(const std::shared_ptr<Delivery> &delivery) {
    const auto current = _recording->track;
    const auto begun = _recording->selection;
    const auto edit = [=, this](const std::shared_ptr<QMTrack> &track, const QMSoundSelection &,
                                QMProcessing &task) -> Result<> {
        const auto sound = track->sound();
        const QMSoundSelection range = sound->startWork(begun);
        const auto pasted = [&, wasEmpty = sound->length() == 0](const QMTrackEdit &) {
            platform::inMain([&] {
                delivery->isPlaced = _document.indexOf(track) >= 0; // it may have closed meanwhile
                if (delivery->isPlaced)
                    showPasted(*track, delivery->markers, wasEmpty);
            });
        };
        platform::inMain([&] { track->setFollower(pasted); });
        const auto ended = qScopeGuard([&] {
            platform::inMain([&] { track->setFollower({}); });
            sound->stopWork();
        });
        return track->paste(range, {.data = delivery->data}, &task, tr("Recording"));
    };
    const int channels = current->sound()->quality().channels();
    if (begun->range.numberSelected(channels) == channels)
        _document.editAtOnce(current, tr("Copy Recording"), edit);
    else
        _document.editInBackground(current, tr("Copy Recording"), edit);
}

/// Adds the markers of a recording and selects what the user wants, as a part of the edit that has just put
/// the recording into the track and selected it there.
void QMSoundRecordController::showPasted(const QMTrack &track, QMMarkerList::Markers markers, bool wasEmpty) {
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
    if (isWanted) // shows the place at which the next recording will begin
        Q_EMIT _document.selectionWanted();
}

void QMSoundRecordController::addAsTrack(const std::shared_ptr<Delivery> &delivery) {
    const auto edit = [=, this, offset = _recording->offset](const auto &, const QMSoundSelection &,
                                                             QMProcessing &task) -> Result<> {
        const QMSoundData sound = laidOut(delivery->data, delivery->places, offset, &task);
        if (task.cancelled())
            return platform::Error::cancelled();
        if (sound.length() > 0)
            platform::inMain([&] { putTrack(sound, offset, *delivery); });
        delivery->isPlaced = true;
        return {};
    };
    const bool isQuick =
        std::ranges::all_of(delivery->places, [](const auto &place) { return place.drift == 0; });
    if (isQuick)
        _document.editAtOnce(_recording->track, tr("Copy Recording"), edit);
    else
        _document.editInBackground(_recording->track, tr("Copy Recording"), edit);
}

void QMSoundRecordController::putTrack(const QMSoundData &sound, int64_t offset, const Delivery &delivery) {
    const auto blank =
        _document.tracks().size() == 1 && _document.length() == 0 ? _document.tracks().front() : nullptr;
    const auto track = QMTrack::trackForSound(QMSound::soundWithData(sound));
    track->setOffset(offset);
    _document.addTrack(track);
    if (blank)
        _document.removeTrack(blank);
    QMMarkerList::Markers markers = delivery.markers;
    for (QMMarker &marker : markers)
        marker.position = placeOf(marker.position, delivery.places);
    _document.markers()->addMarkers(markers);
    _document.undoManager()->setName(tr("Record sound"));
    _document.playback().controller().setPlayerPos(offset + sound.length());
}

#include "moc_QMSoundRecordController.cpp"
