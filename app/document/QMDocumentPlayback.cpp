#include "app/document/QMDocumentPlayback.h"

#include "app/document/QMSoundDocument.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMMixerPlayer.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

using platform::CommandItem;
using platform::Notifications;
using platform::UserDefaults;

QMDocumentPlayback::QMDocumentPlayback(QMSoundDocument &document) :
    QMDocumentCommands(document), _player(std::make_shared<QMMixerPlayer>()) {
    _controller.setPlayer(_player);
    _controller.setDelegate(this);
    connect(&document, &QMSoundDocument::changed, this, &QMDocumentPlayback::followDocument);
    connect(&document, &QMSoundDocument::selectionChanged, this, &QMDocumentPlayback::followSelection);
    connect(&document, &QMSoundDocument::currentTrackChanged, this, &QMDocumentPlayback::followSelection);
    Notifications::observe(this, QMSound::SelectingStarted, nullptr, &QMDocumentPlayback::startSelecting);
    Notifications::observe(this, QMSound::SelectingStopped, nullptr, &QMDocumentPlayback::stopSelecting);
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

int64_t QMDocumentPlayback::insertionPoint() const {
    const auto track = _document.currentTrack();
    return track ? track->sound()->safeSelection().start() : 0;
}

QMSoundSelection QMDocumentPlayback::range() const {
    const int64_t length = _document.length();
    const auto track = _document.currentTrack();
    const QMSoundSelection selection = track ? track->sound()->safeSelection() : QMSoundSelection();
    const auto from = [&](int64_t start) {
        return QMSoundSelection(std::clamp<int64_t>(start, 0, length), length);
    };
    if (_playsCurrent)
        return from(selection.start());
    if (selection.isEmpty())
        return from(UserDefaults::standard().integer("QMEmptySelectionPlayback") == 1 ? selection.start()
                                                                                      : 0);
    if (UserDefaults::standard().integer("QMFullSelectionPlayback") == 1)
        return from(0);
    return {selection.start(), selection.end()};
}

bool QMDocumentPlayback::loops() const { return _document.metadata()["QMLoopPlayback"].toBool(); }

void QMDocumentPlayback::setRange(const QMSoundSelection &range) {
    _player->setRange(range, loops());
    _controller.setFirstPos(range.start());
    _controller.setLastPos(range.end());
    _controller.setDoLoop(loops());
}

void QMDocumentPlayback::start(const Tracks &tracks, const QMSoundSelection &range, int64_t position) {
    _player->setTracks(tracks, _document.rate());
    _controller.setRate(_document.rate());
    setRange(range);
    const bool inside = range.start() < position && position < range.end();
    _controller.setPlayerPos(inside ? position : range.start());
    _player->start();
}

void QMDocumentPlayback::play() {
    _playsCurrent = false;
    start(_document.tracks(), range(), position());
}

void QMDocumentPlayback::playFromCurrent() {
    const auto track = _document.currentTrack();
    _playsCurrent = true;
    start({track}, {0, _document.length(), track->sound()->selection().mask()}, insertionPoint());
}

void QMDocumentPlayback::stop() { _player->stop(); }

void QMDocumentPlayback::togglePause() { isPlaying() ? stop() : play(); }

/// A range from the beginning has been played to its end: what is selected says where to go on.
void QMDocumentPlayback::stopPlay() {
    _playsCurrent = false;
    if (position() == 0)
        followSelection();
}

/// While it is stopped, to the insertion point first, and then to the beginning.
void QMDocumentPlayback::fastRewind() {
    if (isPlaying())
        _controller.fastRewind();
    else
        _controller.setPlayerPos(position() > insertionPoint() ? insertionPoint() : 0);
}

void QMDocumentPlayback::toggleLoopPlayback() {
    QVariantMap metadata = _document.metadata();
    metadata["QMLoopPlayback"] = !loops();
    _document.setMetadata(metadata); // which followDocument hears of
}

void QMDocumentPlayback::insertionToPlayHead() {
    const auto track = _document.currentTrack();
    int64_t place = position() - track->offset();
    if (isPlaying()) // who presses a key has heard it already
        place -= int64_t(0.06 * track->sound()->quality().rate());
    track->sound()->setSelection({place, place, track->sound()->selection().mask()});
}

void QMDocumentPlayback::playHeadToInsertion() { _controller.setPlayerPos(insertionPoint()); }

/// What was edited or moved is heard after a jump.
void QMDocumentPlayback::followDocument() {
    _controller.setRate(_document.rate());
    _controller.setBeats(_document.beats());
    if (isPlaying())
        setRange(range());
}

void QMDocumentPlayback::followSelection() {
    if (isPlaying())
        return;
    const QMSoundSelection range = this->range();
    _controller.setPlayerPos(range.start());
    _controller.setFirstPos(range.start());
    _controller.setLastPos(range.end());
}

void QMDocumentPlayback::startSelecting(const platform::Notice &) { ++_selecting; }

void QMDocumentPlayback::stopSelecting(const platform::Notice &) {
    _selecting = std::max(0, _selecting - 1);
    if (isPlaying())
        setRange(range());
}

#include "moc_QMDocumentPlayback.cpp"
