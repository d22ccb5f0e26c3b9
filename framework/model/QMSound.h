#pragma once

#include "framework/model/QMSoundQuality.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/base/Result.h"

#include <memory>
#include <vector>

class QMAudioSource;
class QMProcessing;
class QMRWLock;
class QMUndoManager;

/// The samples of one track, of a second or of a day, and what of them is selected.
///
/// The samples lie in fragments that sounds share: editing moves references, so that it costs the same
/// whatever the length, and undoing gives the very same samples back. Positions count frames. Any thread
/// reads and writes frames; the main thread changes selections and swaps.
///
/// It posts "QMSoundChanged" and "QMSoundSelectionChanged". Running out of storage throws (see
/// QMDataFragment).
class QMSound : public std::enable_shared_from_this<QMSound> {
public:
    static std::shared_ptr<QMSound> soundWithQuality(const QMSoundQuality &quality, int64_t length = 0);
    static std::shared_ptr<QMSound> soundWithSilenceOfQuality(const QMSoundQuality &quality, int64_t length);
    /// All that the source delivers, converted where it has to be.
    static platform::Result<std::shared_ptr<QMSound>>
    soundFromSource(const std::shared_ptr<QMAudioSource> &source, const QMSoundQuality &quality,
                    QMProcessing *task = nullptr);
    ~QMSound();

    QMSoundQuality quality() const;
    platform::StreamDescription format() const { return quality().format(); }
    int64_t length() const;

    /// Interleaved frames of the sound's quality. Whatever lies outside the sound reads as silence.
    void readData(void *to, int64_t position, int64_t frames) const;
    /// Writing at the end makes the sound longer. Answers the frames written: none behind the end.
    int64_t writeData(const void *from, int64_t position, int64_t frames);
    /// For who must read several pieces that fit together.
    QMRWLock &lock() const;

    void setLength(int64_t frames);
    /// Adds all that the source delivers. On failure the sound is as it was.
    platform::Result<> appendSource(const std::shared_ptr<QMAudioSource> &source,
                                    QMProcessing *task = nullptr);
    /// This very sound when it has that quality.
    platform::Result<std::shared_ptr<QMSound>> convertToQuality(const QMSoundQuality &quality,
                                                                QMProcessing *task = nullptr);
    /// Exchanges a range of this sound for one of another sound of the same quality, undoably. No: the ranges
    /// don't lie inside their sounds, or the sounds don't match.
    bool swapWith(const std::shared_ptr<QMSound> &other, const QMSoundSelection &source,
                  const QMSoundSelection &destination);

    /// In frames of the sound, and in frames of the timeline on which it begins at offset().
    QMSoundSelection selection() const;
    QMSoundSelection safeSelection() const;
    void setSelection(const QMSoundSelection &selection);
    void setSafeSelection(const QMSoundSelection &selection);
    void selectAll();
    int64_t offset() const;
    void setOffset(int64_t frames);
    /// Remembers the selection; it follows what is edited until it is restored.
    std::shared_ptr<QMSoundSelection> saveSelection();
    void restoreSelection(const std::shared_ptr<QMSoundSelection> &saved);

    void setUndoManager(const std::shared_ptr<QMUndoManager> &manager);
    std::shared_ptr<QMUndoManager> undoManager() const;
    /// The changes between the two are one undo step, and are announced once.
    void startUndoSequence();
    void stopUndoSequence(const QString &actionName);
    void abortUndoSequence();

    /// Spans that a view shows inserted, or hidden when negative, while the user drags a clip.
    struct Shift {
        int64_t offset;
        int64_t frames;
    };
    /// The loudness of a range as that many values from 0 to 1, to draw it: each the peak of its part.
    void retrieveSummary(int64_t from, int64_t to, int channel, float *values, int count,
                         const std::vector<Shift> &shifts = {}) const;

private:
    explicit QMSound(const QMSoundQuality &quality);

    struct State;
    const std::unique_ptr<State> _state;
};
