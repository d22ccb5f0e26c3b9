#pragma once

#include "framework/model/QMSoundSelection.h"
#include "platform/base/Result.h"

#include <QVariantMap>
#include <memory>
#include <utility>
#include <vector>

class QMAccessController;
class QMAudioSource;
class QMProcessing;
class QMSound;
class QMSoundQuality;
class QMTaskController;
class QMUndoManager;
class QMUndoableMutableDictionary;
class QMVolumeList;

/// One track of a document: a sound, where it lies on the document's timeline, how it is divided into clips,
/// how loud and where it is heard, and what it is called.
///
/// Positions count frames of the track's own sound. A gap is a silent stretch between two clips.
class QMTrack : public std::enable_shared_from_this<QMTrack> {
public:
    struct Gap {
        int64_t position = 0;
        int64_t length = 0;
        bool locked = false; ///< keeps its length when an edit before it moves what follows
        bool operator==(const Gap &) const = default;
        int64_t end() const { return position + length; }
    };
    struct Clip {
        int64_t start, end;
        int64_t gapLength; ///< behind it
    };

    static std::shared_ptr<QMTrack> trackForSound(const std::shared_ptr<QMSound> &sound);
    ~QMTrack();

    std::shared_ptr<QMSound> sound() const;
    std::shared_ptr<QMUndoManager> undoManager() const;
    void setUndoManager(const std::shared_ptr<QMUndoManager> &manager);
    /// Who works on the track for longer asks here first.
    QMAccessController &accessController() const;

    /// "volume", "mute", "type", "name", "QMBeats" and whatever else is kept with the track.
    QMUndoableMutableDictionary &metadata() const;
    void setName(const QString &name);

    /// Where on the timeline the sound begins.
    int64_t offset() const;
    void setOffset(int64_t frames);
    void changeOffset(int64_t from, int64_t to); ///< undoably

    QMVolumeList &volumes() const;
    QMVolumeList &pannings() const;
    std::vector<std::shared_ptr<QMVolumeList>> envelopes() const;
    void setEnvelopes(const std::vector<std::shared_ptr<QMVolumeList>> &envelopes);
    /// The gains of the left and the right channel at a frame.
    std::pair<float, float> volumesAt(int64_t frame) const;

    std::vector<Gap> gaps() const;
    std::vector<Clip> clips() const;
    bool posInGap(int64_t position) const;
    /// Where the clip around a position begins and ends.
    int64_t gapEndBefore(int64_t position) const;
    int64_t gapStartAfter(int64_t position) const;
    /// Wider on both sides, but not beyond the clip.
    QMSoundSelection extendSelection(const QMSoundSelection &selection, int64_t frames) const;
    /// What effects work on: what is selected, or else the clip at that place.
    QMSoundSelection selectionForEffect() const;

    /// Each is one undo step. Content goes through the QMPasteboard.
    platform::Result<> copy(QMProcessing *task);
    platform::Result<> cut(QMProcessing *task);
    platform::Result<> paste(QMProcessing *task);
    platform::Result<> clear(QMProcessing *task);
    platform::Result<> silence(QMProcessing *task);
    platform::Result<> crop(const std::shared_ptr<QMTaskController> &task);

    /// A track like this with other samples, or with a copy of them.
    std::shared_ptr<QMTrack> duplicateWithSound(const std::shared_ptr<QMSound> &sound) const;
    platform::Result<std::shared_ptr<QMTrack>> duplicateTrack(QMProcessing *task) const;
    platform::Result<std::shared_ptr<QMTrack>> convertToQuality(const QMSoundQuality &quality,
                                                                QMProcessing *task);

private:
    explicit QMTrack(const std::shared_ptr<QMSound> &sound);

    struct State;
    const std::unique_ptr<State> _state;
};
