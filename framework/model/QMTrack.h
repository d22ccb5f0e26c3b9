#pragma once

#include "framework/model/QMMarkerList.h"
#include "framework/model/QMTrackContent.h"
#include "platform/base/Result.h"

#include <QVariantMap>
#include <functional>
#include <memory>
#include <utility>

class QMAccessController;
class QMEffectUnit;
class QMProcessing;
class QMSound;
class QMUndoManager;
class QMUndoableMutableDictionary;
struct QMTrackPiece;

/// One track of a document: a sound with its clips, its position on the timeline, its volume and panning, and
/// its name. Positions are in frames of the track's own sound.
///
/// Edits work on a range, or by default on the selection in the sound. Each one crossfades at its ends if the
/// user has chosen that, selects the changed range, and is one undo step. Its duration doesn't depend on the
/// length of the sound, unless samples have to be converted. Tracks are changed on the main thread; calls
/// from other threads wait for it. All tracks of a document share its undo manager and access controller.
class QMTrack : public std::enable_shared_from_this<QMTrack> {
public:
    // Notices that this class posts:
    static constexpr const char *OffsetChanged = "QMTrack ChangeOffset";
    static constexpr const char *EnvelopesChanged = "QMChangeEnvelope"; ///< the track has other envelopes
    static constexpr const char *EffectsChanged = "QMChangeEffects";
    /// Posted within the undo step of an edit, with a QMTrackEdit.
    static constexpr const char *Swapped = "QMTrackSwapped";

    static std::shared_ptr<QMTrack> trackForSound(const std::shared_ptr<QMSound> &sound);
    ~QMTrack();

    std::shared_ptr<QMSound> sound() const { return _sound; }
    void setUndoManager(const std::shared_ptr<QMUndoManager> &manager);
    /// Called with each edit, in its undo step and on the thread that changes the track.
    using Follower = std::function<void(const QMTrackEdit &edit)>;
    void setFollower(const Follower &follower) { _follower = follower; }
    std::shared_ptr<QMUndoManager> undoManager() const { return _manager.lock(); }
    /// Returns the access controller. A track outside of any document has its own.
    std::shared_ptr<QMAccessController> accessController() const { return _accessController; }
    void setAccessController(const std::shared_ptr<QMAccessController> &controller) {
        _accessController = controller;
    }

    /// Contains "volume", "mute", "type" (an index into locations()), "name", "QMBeats", "QMGapsList", and
    /// any other values of the track.
    const std::shared_ptr<QMUndoableMutableDictionary> &metadata() const { return _metadata; }
    QString name() const;
    void setName(const QString &name); ///< undone by "Rename Track"
    int type() const;                  ///< the position in the room, as an index into locations()
    /// Returns the names of all positions that a track can have, for the user.
    QStringList locations() const;
    /// Returns the position for a sound that now has that many channels: at the front or at the back, like
    /// the old one.
    static int locationFor(int channels, int old);

    int64_t offset() const;
    void setOffset(int64_t frames);
    void changeOffset(int64_t frames); ///< undone by "Move Track"

    const std::shared_ptr<QMVolumeList> &volumes() const { return _envelopes[0]; }
    const std::shared_ptr<QMVolumeList> &pannings() const { return _envelopes[1]; }
    /// Returns all envelopes, beginning with volume and panning.
    const std::vector<std::shared_ptr<QMVolumeList>> &envelopes() const { return _envelopes; }
    void setEnvelopes(const std::vector<std::shared_ptr<QMVolumeList>> &envelopes);
    /// Returns whether an envelope changes the volume or the panning.
    bool isShaped() const;
    /// Returns the gains of the left and the right channel at a frame, from both envelopes.
    std::pair<float, float> volumesAt(int64_t frame) const;
    static std::pair<float, float> volumesFor(float volume, float panning);
    /// Returns false for points at the ends of clips, which can't be moved.
    bool canMoveVolume(const QMVolume &volume) const;

    std::vector<std::shared_ptr<QMEffectUnit>> effects() const;
    void setEffects(const std::vector<std::shared_ptr<QMEffectUnit>> &effects);

    /// Returns everything that edits change together.
    QMTrackContent content() const;
    /// Applies edited content as one undo step, and selects a range in it.
    void setContent(const QMTrackContent &content, const QMSoundSelection &selection,
                    const QString &undoName);
    std::vector<QMGap> gaps() const;
    /// These edit clips.
    void splitClip(); ///< splits at both ends of the selection
    void splitClip(const QMSoundSelection &range);
    void mergeClips(const QMGap &gap); ///< merges the clips on both sides of a gap
    void removeAllGaps();
    void resizeGap(const QMGap &gap, int64_t length);
    void lockGap(const QMGap &gap, bool locked);

    /// Returns the selection extended on both sides, but not beyond the clip.
    QMSoundSelection extendSelection(const QMSoundSelection &selection, int64_t frames) const;
    /// Does the same, but treats adjoining clips as one. This is the range that an edit may read and
    /// crossfade with.
    QMSoundSelection withSurroundings(const QMSoundSelection &selection, int64_t frames) const;
    /// Returns the whole clip that contains the middle of the selection, or the nearest clip.
    QMSoundSelection extendedSelection() const;
    /// Returns the range that effects change: the selection, or if it is empty, the clip around it.
    QMSoundSelection selectionForEffect(const QMSoundSelection &selection) const;
    int64_t smartEditLength() const;

    // If only some channels are selected, the others have to be copied, which takes time. A task can cancel
    // that; without a task, these edits can't fail.

    QMTrackPiece copy() const;
    platform::Result<QMTrackPiece> copy(const QMSoundSelection &range, QMProcessing *task = nullptr) const;
    void clear();
    platform::Result<> clear(const QMSoundSelection &range, QMProcessing *task = nullptr,
                             const QString &undoName = {});
    void silence();
    platform::Result<> silence(const QMSoundSelection &range, QMProcessing *task = nullptr,
                               const QString &undoName = {});
    void crop();
    /// Removes a period of time from all clips, as it is done in all tracks at once: everything behind it
    /// moves forward, possibly the track itself.
    void removeTime(const QMSoundSelection &range);
    /// Replaces the selection by a piece, which is converted to the format of the track. An empty track
    /// becomes mono or stereo like the piece, and stays at the front or at the back.
    platform::Result<> paste(const QMTrackPiece &piece, QMProcessing *task = nullptr);
    platform::Result<> paste(const QMSoundSelection &range, const QMTrackPiece &piece, QMProcessing *task,
                             const QString &undoName = {});
    /// Does the same for a piece that already has the quality of the selected channels. Envelopes are
    /// stretched, unless the piece has its own.
    platform::Result<> replace(const QMSoundSelection &range, const QMTrackPiece &piece,
                               const QString &undoName, QMProcessing *task = nullptr);

    /// Both return a copy of this track with another sound, or with the same. This isn't an undo step.
    std::shared_ptr<QMTrack> duplicateWithSound(const std::shared_ptr<QMSound> &sound) const;
    std::shared_ptr<QMTrack> duplicateTrack() const;
    /// Returns this track itself if it has that quality.
    platform::Result<std::shared_ptr<QMTrack>> convertToQuality(const QMSoundQuality &quality,
                                                                QMProcessing *task);

private:
    explicit QMTrack(const std::shared_ptr<QMSound> &sound);

    void change(const QString &undoName, const std::function<void(QMTrackContent &)> &edit);
    platform::Result<QMTrackPiece> fitted(const QMTrackPiece &piece, const QMSoundSelection &selection,
                                          QMProcessing *task) const;

    const std::shared_ptr<QMSound> _sound;
    const std::shared_ptr<QMUndoableMutableDictionary> _metadata;
    std::weak_ptr<QMUndoManager> _manager;
    Follower _follower;
    std::shared_ptr<QMAccessController> _accessController;
    std::vector<std::shared_ptr<QMVolumeList>> _envelopes;
    std::vector<std::shared_ptr<QMEffectUnit>> _effects;
};

/// Returns the track whose sound the markers follow: the one that begins first, and of several the last one.
/// Tracks without sound count only if all are empty, except for the track that was just edited, because the
/// edit may have removed its sound. Returns null if there are no tracks.
std::shared_ptr<QMTrack> markerTrack(const std::vector<std::shared_ptr<QMTrack>> &tracks,
                                     const std::shared_ptr<const void> &edited = nullptr);
