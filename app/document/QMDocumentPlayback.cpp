#include "app/document/QMDocumentPlayback.h"

#include "app/document/QMSoundDocument.h"
#include "framework/editor/QMVelmoraController.h"
#include "framework/inputs/QMLocalStreamer.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMMixerPlayer.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

using platform::CommandItem;
using platform::Notifications;
using platform::UserDefaults;

QMDocumentPlayback::QMDocumentPlayback(QMSoundDocument &document) :
    QMDocumentCommands(document),
    _player(std::make_shared<QMMixerPlayer>()),
    _streamer(std::make_shared<QMLocalStreamer>(document.displayName())) {
    _player->setListener(_streamer);
    _controller.setPlayer(_player);
    _controller.setDelegate(this);
    connect(&document, &QMSoundDocument::changed, this, &QMDocumentPlayback::followDocument);
    connect(&document, &Document::nameChanged, this, [this] { _streamer->setName(_document.displayName()); });
    connect(&document, &Document::closed, this, &QMDocumentPlayback::leaveInputs);
    connect(&document, &QMSoundDocument::selectionChanged, this, &QMDocumentPlayback::followSelection);
    connect(&document, &QMSoundDocument::currentTrackChanged, this, &QMDocumentPlayback::followCurrentTrack);
    Notifications::observe(this, QMSound::SelectingStarted, nullptr, &QMDocumentPlayback::startSelecting);
    Notifications::observe(this, QMSound::SelectingStopped, nullptr, &QMDocumentPlayback::stopSelecting);
}

QMDocumentPlayback::~QMDocumentPlayback() { leaveInputs(); }

void QMDocumentPlayback::leaveInputs() {
    QMLocalStreamer::setRegistered(_streamer, false);
    auto &controller = QMVelmoraController::sharedInstance();
    if (controller.currentStreamer() == _streamer)
        controller.setCurrentStreamer(nullptr);
}

const platform::CommandTable &QMDocumentPlayback::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("togglePause:", &QMDocumentPlayback::togglePause)
                                  .add("playSound:", &QMDocumentPlayback::play)
                                  .add("stopSound:", &QMDocumentPlayback::stop)
                                  .add("playFromCurrent:", &QMDocumentPlayback::playFromCurrent)
                                  .add("fastForward:", &QMDocumentPlayback::fastForward)
                                  .add("fastRewind:", &QMDocumentPlayback::fastRewind)
                                  .add("toggleLoopPlayback:", &QMDocumentPlayback::toggleLoopPlayback)
                                  .add("insertionToPlayHead:", &QMDocumentPlayback::insertionToPlayHead)
                                  .add("playHeadToInsertion:", &QMDocumentPlayback::playHeadToInsertion);
    return table;
}

bool QMDocumentPlayback::validate(CommandItem &item) {
    if (item.command == "togglePause:" && item.inMenu)
        item.title = isPlaying() ? tr("Stop Playback") : tr("Start Playback");
    if (item.command == "toggleLoopPlayback:")
        item.checked = loops();
    if (item.command == "toggleLoopPlayback:" || item.command == "fastRewind:")
        return true;
    if (item.command == "stopSound:" || item.command == "fastForward:")
        return isPlaying();
    if (item.command == "insertionToPlayHead:" || item.command == "playHeadToInsertion:")
        return _document.currentTrack() != nullptr;
    return _document.length() > 0;
}

static QMSoundSelection selectionIn(const std::shared_ptr<QMTrack> &track) {
    return track ? track->sound()->safeSelection() : QMSoundSelection();
}

QMSoundSelection QMDocumentPlayback::selection() const {
    const auto heard = _heard.lock();
    return selectionIn(_document.indexOf(heard) >= 0 ? heard : _document.currentTrack());
}

/// Returns the position to which a new selection moves the play head, and to which it returns from the end.
int64_t QMDocumentPlayback::home() const {
    const QMSoundSelection selection = this->selection();
    const UserDefaults &defaults = UserDefaults::standard();
    const bool fromStart = selection.isEmpty() ? defaults.integer("QMEmptySelectionPlayback") != 1
                                               : defaults.integer("QMFullSelectionPlayback") == 1;
    return fromStart ? 0 : std::clamp<int64_t>(selection.start(), 0, _document.length());
}

/// Returns the range to play. It begins earlier if the play head was put before the insertion point. From the
/// very end, playback starts again at 0.
QMSoundSelection QMDocumentPlayback::range() const {
    const int64_t length = _document.length();
    const QMSoundSelection selection = this->selection();
    if (_playsCurrent)
        return {0, length, selection.mask()};
    if (!selection.isEmpty() && UserDefaults::standard().integer("QMFullSelectionPlayback") != 1)
        return {selection.start(), selection.end()};
    return {position() < length ? std::min(home(), position()) : 0, length};
}

bool QMDocumentPlayback::loops() const { return _document.metadata()["QMLoopPlayback"].toBool(); }

void QMDocumentPlayback::setRange(const QMSoundSelection &range) {
    _player->setRange(range, loops());
    _controller.setFirstPos(home());
    _controller.setLastPos(range.end());
    _controller.setDoLoop(loops());
}

void QMDocumentPlayback::start(const Tracks &tracks, const QMSoundSelection &range, int64_t position) {
    _player->setTracks(tracks, _document.rate());
    _controller.setRate(_document.rate());
    setRange(range);
    const bool inside = range.start() <= position && position < range.end();
    _controller.setPlayerPos(inside ? position : range.start());
    _heard = _document.currentTrack();
    _player->start();
}

void QMDocumentPlayback::play() {
    stopPlay(); // from now on, the selection of the current track counts
    start(_document.tracks(), range(), position());
}

void QMDocumentPlayback::playFromCurrent() {
    stop();
    _playsCurrent = true;
    start({_document.currentTrack()}, range(), selection().start());
}

void QMDocumentPlayback::stop() { _player->stop(); }

void QMDocumentPlayback::togglePause() { isPlaying() ? stop() : play(); }

/// Without playback, goes back to the insertion point first, and then to the beginning.
void QMDocumentPlayback::fastRewind() {
    if (isPlaying())
        _controller.fastRewind();
    else
        _controller.setPlayerPos(position() > selection().start() ? selection().start() : 0);
}

void QMDocumentPlayback::toggleLoopPlayback() {
    QVariantMap metadata = _document.metadata();
    metadata["QMLoopPlayback"] = !loops();
    _document.setMetadata(metadata); // followDocument hears of this
}

void QMDocumentPlayback::insertionToPlayHead() {
    const auto track = _document.currentTrack();
    int64_t place = position() - track->offset();
    if (isPlaying()) // the user heard the place a moment before pressing the key
        place -= int64_t(0.06 * track->sound()->quality().rate());
    track->sound()->setSelection({place, place});
}

void QMDocumentPlayback::playHeadToInsertion() {
    _controller.setPlayerPos(selectionIn(_document.currentTrack()).start());
}

void QMDocumentPlayback::startPlay() { QMVelmoraController::sharedInstance().setCurrentStreamer(_streamer); }

void QMDocumentPlayback::stopPlay() {
    _playsCurrent = false;
    _heard.reset();
}

void QMDocumentPlayback::followDocument() {
    QMLocalStreamer::setRegistered(_streamer, _document.length() > 0);
    _controller.setRate(_document.rate());
    _controller.setBeats(_document.beats());
    if (isPlaying())
        goOn();
}

/// Continues the playback after an edit or a new selection, up to the end of the selection, or to the end of
/// the document if the play head is past that. The play head moves into the selection only in a loop.
void QMDocumentPlayback::goOn() {
    const QMSoundSelection range = this->range();
    if (loops() && !selection().isEmpty())
        return setRange(range);
    const int64_t end = position() < range.end() ? range.end() : _document.length();
    setRange({std::min(range.start(), position()), end, range.mask()});
}

void QMDocumentPlayback::followSelection() {
    if (isPlaying())
        return;
    _controller.setPlayerPos(home());
    followCurrentTrack();
}

/// Leaves a running play head alone, so that the user can edit any track while listening.
void QMDocumentPlayback::followCurrentTrack() {
    if (isPlaying())
        return;
    _controller.setFirstPos(home());
    _controller.setLastPos(range().end());
}

void QMDocumentPlayback::startSelecting(const platform::Notice &) { ++_selecting; }

/// Also brings the play head back after a click at the insertion point, which doesn't change the selection.
void QMDocumentPlayback::stopSelecting(const platform::Notice &notice) {
    _selecting = std::max(0, _selecting - 1);
    const auto track = _document.currentTrack();
    const bool isOwn = track && notice.object == track->sound();
    if (!isPlaying())
        return isOwn ? followSelection() : void();
    if (isOwn)
        _heard = track;
    goOn();
}

#include "moc_QMDocumentPlayback.cpp"
