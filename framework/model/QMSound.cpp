/*
 * Holds a sound as a value that edits replace as a whole. An edit builds new data from the current
 * one, and exchange() swaps it in together with the selection, moves saved selections along,
 * registers the reverse step for undo and announces the change. With an undo manager, edits run on
 * the main thread through change(). Undo sequences can be nested; until the outermost one ends,
 * notices are held back. A command that works on an earlier selection can edit there without
 * losing what the user has selected since.
 */
#include "framework/model/QMSound.h"

#include "framework/model/QMDataFragment.h"
#include "framework/model/QMMarker.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMSoundStorer.h"
#include "framework/services/QMUndoManager.h"
#include "framework/sources/QMAudioConverter.h"
#include "platform/base/Errors.h"
#include "platform/events/Notifications.h"

#include <QCoreApplication>
#include <QScopeGuard>
#include <QSet>
#include <algorithm>
#include <mutex>
#include <utility>

using platform::Error;
using platform::Result;

// The functions of this struct don't lock; their callers must hold the mutex.
struct QMSound::State {
    explicit State(const QMSoundData &data) : data(data) {}
    std::shared_ptr<QMSavedSelection> save();
    // False if no command is working, or if the user has selected nothing new since its selection
    // was saved.
    bool isChosenSince() const { return given && given->choices != choices; }
    void beginEdit();
    void endEdit();

    mutable std::mutex mutex; // guards the following members
    QMSoundData data;
    QMSoundSelection selection;
    // In frames; safeSelection() adds it to the selection.
    int64_t offset = 0;
    int64_t choices = 0; // the number of selections that the user has made
    // Weak, so that a selection is followed through edits only as long as somebody keeps it.
    std::vector<std::weak_ptr<QMSavedSelection>> saved;
    std::shared_ptr<const QMSavedSelection> given; // the selection for which the current command was given
    std::shared_ptr<const QMSavedSelection> users; // the user's selection, kept while that command edits
    std::weak_ptr<QMUndoManager> undo;
    int sequences = 0;  // nested undo sequences
    QSet<QString> held; // names of notices that are posted at their end
};

// The result is shared with the list, so exchange() can still move its range after it was handed
// out. Expired entries are dropped here, which keeps the list from growing.
std::shared_ptr<QMSavedSelection> QMSound::State::save() {
    const auto held = std::make_shared<QMSavedSelection>(selection, choices);
    std::erase_if(saved, [](const auto &each) { return each.expired(); });
    saved.push_back(held);
    return held;
}

/// An edit selects the range on which it works, so that undo restores the selection that it was for.
void QMSound::State::beginEdit() {
    if (!isChosenSince())
        return;
    // The user's selection is saved like any other, so that edits during the sequence move it too.
    users = save();
    selection = given->range;
}

void QMSound::State::endEdit() {
    // There is nothing to restore if beginEdit() left the selection alone. The edit may have
    // changed the number of channels, so the selection is fitted to the current one.
    if (const auto chosen = std::exchange(users, nullptr))
        selection = chosen->range.forChannels(data.quality().channels());
}

QMSound::QMSound(const QMSoundData &data) : _state(std::make_unique<State>(data)) {}

QMSound::~QMSound() = default;

// exchange() and announce() call shared_from_this(), so a sound must be owned by a shared pointer
// from the start.
std::shared_ptr<QMSound> QMSound::soundWithData(const QMSoundData &data) {
    return std::shared_ptr<QMSound>(new QMSound(data));
}

std::shared_ptr<QMSound> QMSound::soundWithQuality(const QMSoundQuality &quality) {
    return soundWithData(QMSoundData(quality));
}

std::shared_ptr<QMSound> QMSound::soundWithSilenceOfQuality(const QMSoundQuality &quality, int64_t length) {
    return soundWithData(QMSoundData::silence(quality, length));
}

Result<std::shared_ptr<QMSound>> QMSound::soundFromSource(const std::shared_ptr<QMAudioSource> &source,
                                                          const QMSoundQuality &quality, QMProcessing *task) {
    auto sound = soundWithQuality(quality);
    if (const Result<> appended = sound->appendSource(source, task); !appended)
        return appended.error();
    return sound;
}

QMSoundData QMSound::data() const {
    const std::lock_guard lock(_state->mutex);
    return _state->data;
}

/// Fills the buffers from a source, in steps short enough for showing progress and cancelling. Returns the
/// number of frames, or no value if the task was cancelled.
static std::optional<int64_t> fill(const platform::AudioBuffers &buffers, int64_t frames,
                                   QMAudioSource &source, QMProcessing *task) {
    const int64_t suggested = source.suggestedBufferSize(), step = suggested < 512 ? 65536 : suggested;
    const int64_t frameBytes = source.format().bytesPerFrame;
    int64_t done = 0;
    // Ends when the buffers are full or the source returns less than asked, which means that it
    // has no more. For 100,000 frames and a step of 65,536, it asks for 65,536 and then for
    // 34,464.
    for (int64_t asked = 0, came = 0; came == asked && done < frames; done += came) {
        asked = std::min(step, frames - done);
        came = source.retrieveAll(buffers.after(done * frameBytes), asked);
        if (task && task->progressTask(source.approximatePos()))
            return {};
    }
    return done;
}

/// Stores the whole output of a source.
static Result<QMSoundData> store(QMAudioSource &source, const QMSoundQuality &quality,
                                 QMProcessing *task) try {
    if (!source.isRunning())
        return source.error().value_or(platform::errorWithText(
            QCoreApplication::translate("QMSound", "There is nothing from which the sound could come.")));
    QMSoundStorer storer(quality);
    int64_t came = 0;
    do {
        const std::optional<int64_t> frames = fill(storer.buffers(), storer.capacity(), source, task);
        if (!frames)
            return Error::cancelled();
        came = *frames;
        storer.add(came);
    } while (came == storer.capacity());
    // A source that fails also ends early, so this check keeps a truncated sound from passing as
    // complete.
    if (const std::optional<Error> error = source.error())
        return *error;
    return storer.finish();
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

// Adds no undo step and leaves the selection as it is. The source is stopped on every way out.
Result<> QMSound::appendSource(const std::shared_ptr<QMAudioSource> &original, QMProcessing *task) {
    const QMSoundQuality quality = this->quality();
    const auto source = QMAudioConverter::convertedTo(quality.format(), original);
    source->start();
    const auto stopAtEnd = qScopeGuard([&] { source->stop(); });

    const Result<QMSoundData> added = store(*source, quality, task);
    if (!added)
        return added.error();
    {
        // Storing may take long and runs without the lock. The result is joined to the data of
        // this moment, not to that from the beginning.
        const std::lock_guard lock(_state->mutex);
        _state->data = _state->data.joined(*added);
    }
    announce(Changed);
    return {};
}

Result<std::shared_ptr<QMSound>> QMSound::convertToQuality(const QMSoundQuality &quality,
                                                           QMProcessing *task) {
    // The caller then gets this very object, not a copy, so later edits to the result change this
    // sound.
    if (quality == this->quality())
        return shared_from_this();
    return soundFromSource(QMSoundReader::readSound(shared_from_this()), quality, task);
}

// The jobs capture local variables by reference, so they must have finished when this returns.
void QMSound::change(const platform::Job &change) const {
    if (undoManager())
        platform::inMain(change);
    else
        change();
}

/// Returns the new position of a place when the length of a range has changed.
static int64_t moved(int64_t place, const QMSoundStretch &stretch) {
    const auto &[range, newLength] = stretch;
    if (place >= range.end())
        return place + newLength - range.length();
    if (place <= range.start())
        return place;
    return range.start() + scaledPosition(place - range.start(), double(newLength) / double(range.length()));
}

static QMSoundSelection moved(const QMSoundSelection &range, const QMSoundStretch &stretch) {
    return {moved(range.start(), stretch), moved(range.end(), stretch), range.mask()};
}

void QMSound::exchange(const QMSoundData &data, const QMSoundSelection &selection,
                       const QMSoundSelection &range) {
    // The new length follows from the difference in total length: if 1000 frames become 1050, a
    // range of 100 now has 150. This needs the old data to be still in place.
    exchange(data, selection, {{range, range.length() + data.length() - length()}});
}

/// Returns the changes that reverse these, in their order.
static std::vector<QMSoundStretch> reversed(std::vector<QMSoundStretch> changed) {
    std::ranges::reverse(changed);
    for (auto &[range, newLength] : changed) {
        const int64_t length = range.length();
        range.setLength(newLength);
        newLength = length;
    }
    return changed;
}

void QMSound::exchange(const QMSoundData &data, const QMSoundSelection &selection,
                       const std::vector<QMSoundStretch> &changed) {
    // Both variables start with the new values and hold the old ones after the swap, ready for
    // undo.
    QMSoundData before = data;
    QMSoundSelection selected = selection.forChannels(data.quality().channels());
    {
        const std::lock_guard lock(_state->mutex);
        std::swap(_state->data, before);
        std::swap(_state->selection, selected);
        for (const auto &held : _state->saved)
            if (const auto saved = held.lock())
                for (const QMSoundStretch &each : changed)
                    saved->range = moved(saved->range, each);
    }
    // The undo step calls this function again, which registers the opposite step and so makes redo
    // work. It also keeps the sound alive. The lock is released by now, because undoManager() and
    // announce() take it themselves.
    if (const auto undo = undoManager())
        undo->add([self = shared_from_this(), before, selected, back = reversed(changed)] {
            self->exchange(before, selected, back);
        });
    announce(Changed);
    announce(SelectionChanged);
}

// Selects the new piece: putting 30 frames in place of 100 to 200 selects 100 to 130, in the same
// channels as before.
void QMSound::replace(const QMSoundSelection &range, const QMSoundData &by) {
    change([&] {
        exchange(data().replaced(range.start(), range.end(), by),
                 {range.start(), range.start() + by.length(), selection().mask()}, range);
    });
}

// Only this sound changes. With different qualities nothing happens and the result is false.
bool QMSound::swapWith(const QMSound &other) {
    const QMSoundData theirs = other.data();
    if (theirs.quality() != quality())
        return false;
    const QMSoundSelection source = other.selection().within(theirs.length());
    replace(selection().within(length()), theirs.part(source.start(), source.end()));
    return true;
}

void QMSound::setLength(int64_t frames) {
    change([&] {
        const QMSoundData now = data();
        // To grow from 1000 to 1200 frames, this is the empty range at 1000, which gets 200 frames
        // of silence. For 800 frames, it is the range from 800 to 1000.
        const QMSoundSelection end(std::min(frames, now.length()), now.length());
        const QMSoundData silence = QMSoundData::silence(now.quality(), frames - now.length());
        exchange(now.replaced(end.start(), end.end(), silence), selection(), end);
    });
}

QMSoundSelection QMSound::selection() const {
    const std::lock_guard lock(_state->mutex);
    return _state->selection;
}

void QMSound::setSelection(const QMSoundSelection &wanted) { select(wanted, true); }

void QMSound::select(const QMSoundSelection &wanted, bool isChoice) {
    change([&] {
        const QMSoundSelection selection = wanted.forChannels(quality().channels());
        QMSoundSelection before = selection;
        bool recorded = false;
        {
            const std::lock_guard lock(_state->mutex);
            std::swap(_state->selection, before);
            recorded = _state->sequences > 0;
            // Only a real change by the user outside an undo sequence counts as a choice;
            // selections that edits make don't.
            _state->choices += isChoice && !recorded && before != selection;
        }
        if (before == selection)
            return;
        const auto undo = undoManager();
        // Selecting alone is no undo step. It is recorded within a sequence, and while undoing or
        // redoing, so that the opposite direction can restore it.
        if (undo && (recorded || undo->isUndoing() || undo->isRedoing()))
            undo->add([self = shared_from_this(), before] { self->setSelection(before); });
        announce(SelectionChanged);
    });
}

void QMSound::selectAll() { setSelection({0, length()}); }

int64_t QMSound::offset() const {
    const std::lock_guard lock(_state->mutex);
    return _state->offset;
}

// With an offset of 500, a selection from 100 to 200 is returned as 600 to 700. setSafeSelection()
// does the reverse.
QMSoundSelection QMSound::safeSelection() const {
    const std::lock_guard lock(_state->mutex);
    return _state->selection.shiftedBy(_state->offset);
}

void QMSound::setSafeSelection(const QMSoundSelection &selection) {
    setSelection(selection.shiftedBy(-offset()));
}

void QMSound::setOffset(int64_t frames) {
    {
        const std::lock_guard lock(_state->mutex);
        if (std::exchange(_state->offset, frames) == frames)
            return;
    }
    // The selection itself stays the same, but safeSelection() now returns another range.
    announce(SelectionChanged);
}

std::shared_ptr<const QMSavedSelection> QMSound::saveSelection() {
    const std::lock_guard lock(_state->mutex);
    return _state->save();
}

QMSoundSelection QMSound::restoreSelection(const std::shared_ptr<const QMSavedSelection> &saved) {
    QMSoundSelection selection;
    {
        // Edits change the saved range under this lock, so it is copied first. The lock must be
        // gone before setSelection(), which takes it again.
        const std::lock_guard lock(_state->mutex);
        selection = saved->range;
    }
    setSelection(selection);
    return selection;
}

// Until stopWork(), undo sequences work on this selection if the user chooses another one. The
// returned range includes the shifts by edits since it was saved.
QMSoundSelection QMSound::startWork(const std::shared_ptr<const QMSavedSelection> &given) {
    const std::lock_guard lock(_state->mutex);
    _state->given = given;
    return given->range;
}

void QMSound::stopWork() {
    const std::lock_guard lock(_state->mutex);
    _state->given = nullptr;
}

bool QMSound::isChosenSince() const {
    const std::lock_guard lock(_state->mutex);
    return _state->isChosenSince();
}

void QMSound::offerSelection(const QMSoundSelection &selection) {
    change([&] {
        // Not counted as a choice, so a command can offer several selections in turn. One that the
        // user has made meanwhile is kept.
        if (!isChosenSince())
            select(selection, false);
    });
}

void QMSound::setUndoManager(const std::shared_ptr<QMUndoManager> &manager) {
    const std::lock_guard lock(_state->mutex);
    _state->undo = manager;
}

std::shared_ptr<QMUndoManager> QMSound::undoManager() const {
    const std::lock_guard lock(_state->mutex);
    return _state->undo.lock();
}

void QMSound::startUndoSequence() {
    change([&] {
        if (const auto undo = undoManager())
            undo->beginGroup();
        const std::lock_guard lock(_state->mutex);
        // Only the outermost sequence switches to the command's selection.
        if (_state->sequences++ == 0)
            _state->beginEdit();
    });
}

void QMSound::stopUndoSequence(const QString &actionName) {
    change([&] {
        // The name must be set while the group is still open.
        if (const auto undo = undoManager())
            undo->setName(actionName);
        abortUndoSequence();
    });
}

// Ends the sequence without a name, and doesn't itself take back edits. Each call must match one
// startUndoSequence(), or the count no longer returns to 0 at the right time.
void QMSound::abortUndoSequence() {
    change([&] {
        if (const auto undo = undoManager())
            undo->endGroup();
        QSet<QString> notices;
        {
            const std::lock_guard lock(_state->mutex);
            if (--_state->sequences == 0) {
                // The user's selection returns before the notices go out, so observers already see
                // it.
                _state->endEdit();
                notices.swap(_state->held);
            }
        }
        // Posted after unlocking, since announce() locks. Each name comes once, however often it
        // was held, and in no particular order.
        for (const QString &name : notices)
            announce(name);
    });
}

void QMSound::announce(const QString &name) {
    {
        const std::lock_guard lock(_state->mutex);
        if (_state->sequences > 0) {
            _state->held.insert(name);
            return;
        }
    }
    // Posted without the lock, so that observers can call functions of this sound that need it.
    platform::Notifications::post(name, shared_from_this());
}
