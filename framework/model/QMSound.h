#pragma once

#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/base/Result.h"
#include "platform/events/Threads.h"

#include <memory>
#include <vector>

class QMAudioSource;
class QMProcessing;
class QMUndoManager;

/// A range that got another length. Places in it lie as far apart as that wants, and those behind it move.
struct QMSoundStretch {
    QMSoundSelection range;
    int64_t newLength;
};

/// What was selected at some time. It moves along with what is edited for as long as it is held.
struct QMSavedSelection {
    QMSoundSelection range;
    int64_t choices; ///< how often the user had selected something by then
};

/// The samples of one track, of a second or of a day, and what of them is selected.
///
/// Positions count frames. Any thread may read, and fill a sound that nobody else sees yet; what a document
/// shows is changed on the main thread, and whoever asks from elsewhere waits for it. The undo manager
/// belongs to the document; without one, changes can't be undone.
///
/// Running out of storage throws a QMStorageError, and changes nothing.
class QMSound : public std::enable_shared_from_this<QMSound> {
public:
    // Notices that it posts:
    static constexpr const char *Changed = "QMSoundChanged"; ///< its samples
    static constexpr const char *SelectionChanged = "QMSoundSelectionChanged";
    // Those that a view posts for it, while the mouse selects there:
    static constexpr const char *SelectingStarted = "QMSoundStartChangeSelection";
    static constexpr const char *SelectingStopped = "QMSoundStopChangeSelection"; ///< in any case

    static std::shared_ptr<QMSound> soundWithQuality(const QMSoundQuality &quality);
    static std::shared_ptr<QMSound> soundWithSilenceOfQuality(const QMSoundQuality &quality, int64_t length);
    static std::shared_ptr<QMSound> soundWithData(const QMSoundData &data);
    /// All that the source delivers, converted where it has to be.
    static platform::Result<std::shared_ptr<QMSound>>
    soundFromSource(const std::shared_ptr<QMAudioSource> &source, const QMSoundQuality &quality,
                    QMProcessing *task = nullptr);
    ~QMSound();

    /// The samples as they are now. They stay like this for whoever holds them.
    QMSoundData data() const;
    QMSoundQuality quality() const { return data().quality(); }
    platform::StreamDescription format() const { return quality().format(); }
    int64_t length() const { return data().length(); }
    /// Interleaved frames. Whatever lies outside the sound reads as silence.
    void readData(void *to, int64_t position, int64_t frames) const { data().read(to, position, frames); }

    /// Adds all that the source delivers. On failure the sound is as it was. Can't be undone.
    platform::Result<> appendSource(const std::shared_ptr<QMAudioSource> &source,
                                    QMProcessing *task = nullptr);
    /// The same sound in another quality; this very one when it has it.
    platform::Result<std::shared_ptr<QMSound>> convertToQuality(const QMSoundQuality &quality,
                                                                QMProcessing *task = nullptr);

    /// Runs a change of this sound, or of what belongs to it, where that has to be: on the main thread for
    /// what a document shows, and else at once.
    void change(const platform::Job &change) const;
    /// Puts other samples in the place of a range, and selects them. Undoable.
    void replace(const QMSoundSelection &range, const QMSoundData &by);
    /// Puts other data in the place of all, which differs in a range alone, and another selection. Undoable.
    void exchange(const QMSoundData &data, const QMSoundSelection &selection, const QMSoundSelection &range);
    /// The same where several ranges got other lengths, one after the other.
    void exchange(const QMSoundData &data, const QMSoundSelection &selection,
                  const std::vector<QMSoundStretch> &changed);
    /// The same with the selected part of another sound for the one that is selected here. No: their
    /// qualities differ.
    bool swapWith(const QMSound &other);
    /// Cuts off the end, or adds silence. Undoable.
    void setLength(int64_t frames);

    /// In frames of the sound.
    QMSoundSelection selection() const;
    void setSelection(const QMSoundSelection &selection);
    void selectAll();
    /// In frames of the timeline on which the sound begins at the offset.
    QMSoundSelection safeSelection() const;
    void setSafeSelection(const QMSoundSelection &selection);
    int64_t offset() const;
    void setOffset(int64_t frames);
    std::shared_ptr<const QMSavedSelection> saveSelection();
    /// Answers what is selected now.
    QMSoundSelection restoreSelection(const std::shared_ptr<const QMSavedSelection> &saved);

    // Commands that end later than they begin. What the user selects while they are at work stays, and moves
    // along with its sound; else what they select is shown.

    /// Until it is stopped, undo sequences belong to a command that was given when this was saved. Answers
    /// where that lies now.
    QMSoundSelection startWork(const std::shared_ptr<const QMSavedSelection> &given);
    void stopWork();
    /// Whether the user has selected something since the command was given that is at work.
    bool isChosenSince() const;
    /// Selects what the command has found, unless the user has.
    void offerSelection(const QMSoundSelection &selection);

    void setUndoManager(const std::shared_ptr<QMUndoManager> &manager);
    std::shared_ptr<QMUndoManager> undoManager() const;
    /// What changes until it is stopped is one undo step, and is announced once, at the end.
    void startUndoSequence();
    void stopUndoSequence(const QString &actionName);
    void abortUndoSequence();

private:
    explicit QMSound(const QMSoundData &data);

    void announce(const QString &name);
    void select(const QMSoundSelection &wanted, bool isChoice);

    struct State;
    const std::unique_ptr<State> _state;
};
