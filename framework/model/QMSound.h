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

/// A range whose length has changed. Positions inside it are scaled, and those behind it are moved.
struct QMSoundStretch {
    QMSoundSelection range;
    int64_t newLength;
};

/// A selection at some time. While this object exists, edits move it together with the sound.
struct QMSavedSelection {
    QMSoundSelection range;
    int64_t choices; ///< the number of selections that the user had made by then
};

/// The samples of one track, from a second to a day long, and the selection in them.
///
/// Positions are in frames. Any thread may read, and may fill a sound that no other thread uses yet. The
/// sound of a document is changed on the main thread; calls from other threads wait for it. The undo manager
/// belongs to the document; without one, changes can't be undone.
///
/// If storage runs out, a QMStorageError is thrown and nothing changes.
class QMSound : public std::enable_shared_from_this<QMSound> {
public:
    // Notices that this class posts:
    static constexpr const char *Changed = "QMSoundChanged"; ///< the samples have changed
    static constexpr const char *SelectionChanged = "QMSoundSelectionChanged";
    // Notices that a view posts for the sound while the user selects with the mouse:
    static constexpr const char *SelectingStarted = "QMSoundStartChangeSelection";
    /// Posted when the user has finished, even if the selection didn't change.
    static constexpr const char *SelectingStopped = "QMSoundStopChangeSelection";

    static std::shared_ptr<QMSound> soundWithQuality(const QMSoundQuality &quality);
    static std::shared_ptr<QMSound> soundWithSilenceOfQuality(const QMSoundQuality &quality, int64_t length);
    static std::shared_ptr<QMSound> soundWithData(const QMSoundData &data);
    /// Reads the whole output of a source, and converts it if necessary.
    static platform::Result<std::shared_ptr<QMSound>>
    soundFromSource(const std::shared_ptr<QMAudioSource> &source, const QMSoundQuality &quality,
                    QMProcessing *task = nullptr);
    ~QMSound();

    /// Returns the present samples, as a value that later edits don't change.
    QMSoundData data() const;
    QMSoundQuality quality() const { return data().quality(); }
    platform::StreamDescription format() const { return quality().format(); }
    int64_t length() const { return data().length(); }
    /// Reads interleaved frames. Positions outside the sound give silence.
    void readData(void *to, int64_t position, int64_t frames) const { data().read(to, position, frames); }

    /// Appends the whole output of a source. On failure the sound stays unchanged. This can't be undone.
    platform::Result<> appendSource(const std::shared_ptr<QMAudioSource> &source,
                                    QMProcessing *task = nullptr);
    /// Returns a sound with the same content in another quality, or this sound if it has that quality.
    platform::Result<std::shared_ptr<QMSound>> convertToQuality(const QMSoundQuality &quality,
                                                                QMProcessing *task = nullptr);

    /// Runs a function that changes this sound or something that belongs to it: on the main thread if the
    /// sound belongs to a document, otherwise at once.
    void change(const platform::Job &change) const;
    /// Replaces a range by other samples, and selects them. Can be undone.
    void replace(const QMSoundSelection &range, const QMSoundData &by);
    /// Replaces all data by data that differs only in a range, and sets the selection. Can be undone.
    void exchange(const QMSoundData &data, const QMSoundSelection &selection, const QMSoundSelection &range);
    /// Does the same for several ranges whose lengths have changed, in their order.
    void exchange(const QMSoundData &data, const QMSoundSelection &selection,
                  const std::vector<QMSoundStretch> &changed);
    /// Replaces the selection by the selected part of another sound. Can be undone. Returns false if their
    /// qualities differ.
    bool swapWith(const QMSound &other);
    /// Shortens the sound, or appends silence. Can be undone.
    void setLength(int64_t frames);

    /// These use frames of the sound.
    QMSoundSelection selection() const;
    void setSelection(const QMSoundSelection &selection);
    void selectAll();
    /// These use frames of the timeline, on which the sound begins at the offset.
    QMSoundSelection safeSelection() const;
    void setSafeSelection(const QMSoundSelection &selection);
    int64_t offset() const;
    void setOffset(int64_t frames);
    std::shared_ptr<const QMSavedSelection> saveSelection();
    /// Returns the new selection.
    QMSoundSelection restoreSelection(const std::shared_ptr<const QMSavedSelection> &saved);

    // The following functions are for commands that take some time. If the user selects something in the
    // meantime, that selection stays, and moves with its sound; otherwise the selection of the command is
    // shown.

    /// Begins the work of a command for which the selection was saved, and returns the present position of
    /// that selection. Until stopWork(), undo sequences belong to the command.
    QMSoundSelection startWork(const std::shared_ptr<const QMSavedSelection> &given);
    void stopWork();
    /// Returns whether the user has selected something since the current command was given.
    bool isChosenSince() const;
    /// Selects a result of the command, unless the user has selected something else.
    void offerSelection(const QMSoundSelection &selection);

    void setUndoManager(const std::shared_ptr<QMUndoManager> &manager);
    std::shared_ptr<QMUndoManager> undoManager() const;
    /// Changes between these calls form one undo step, and are announced once, at the end.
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
