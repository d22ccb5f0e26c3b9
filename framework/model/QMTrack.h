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

/// One track of a document: a sound, how it is divided into clips, where it lies on the document's timeline,
/// how loud and where it is heard, and what it is called. Positions count frames of the track's own sound.
///
/// Edits work on a range, or else on what is selected in the sound. They fade over its seams if the user
/// wants that, select what they changed, and are one undo step each. They take no longer for a long sound,
/// except where samples have to be converted. The main thread changes a track; whoever edits from elsewhere
/// waits for it. The document's undo manager and access controller serve all its tracks.
class QMTrack : public std::enable_shared_from_this<QMTrack> {
public:
    // Notices that it posts:
    static constexpr const char *OffsetChanged = "QMTrack ChangeOffset";
    static constexpr const char *EnvelopesChanged = "QMChangeEnvelope"; ///< it has other lists
    static constexpr const char *EffectsChanged = "QMChangeEffects";
    static constexpr const char *Swapped = "QMTrackSwapped"; ///< with a QMTrackEdit, in its undo step

    static std::shared_ptr<QMTrack> trackForSound(const std::shared_ptr<QMSound> &sound);
    ~QMTrack();

    std::shared_ptr<QMSound> sound() const { return _sound; }
    void setUndoManager(const std::shared_ptr<QMUndoManager> &manager);
    /// Called with each edit, in its undo step and on the thread that changes the track.
    using Follower = std::function<void(const QMTrackEdit &edit)>;
    void setFollower(const Follower &follower) { _follower = follower; }
    std::shared_ptr<QMUndoManager> undoManager() const { return _manager.lock(); }
    /// A track of its own has one of its own.
    std::shared_ptr<QMAccessController> accessController() const { return _accessController; }
    void setAccessController(const std::shared_ptr<QMAccessController> &controller) {
        _accessController = controller;
    }

    /// "volume", "mute", "type" (an index into locations()), "name", "QMBeats", "QMGapsList", and whatever
    /// else is kept.
    const std::shared_ptr<QMUndoableMutableDictionary> &metadata() const { return _metadata; }
    QString name() const;
    void setName(const QString &name); ///< "Rename Track" undoes it
    int type() const;                  ///< where it is heard: an index into locations()
    /// Where a track can be heard, for the user.
    QStringList locations() const;
    /// The index of the location at the front or at the back, as the old one was, for a sound that now has so
    /// many channels.
    static int locationFor(int channels, int old);

    int64_t offset() const;
    void setOffset(int64_t frames);
    void changeOffset(int64_t frames); ///< "Move Track" undoes it

    const std::shared_ptr<QMVolumeList> &volumes() const { return _envelopes[0]; }
    const std::shared_ptr<QMVolumeList> &pannings() const { return _envelopes[1]; }
    /// Volume and panning are the first two.
    const std::vector<std::shared_ptr<QMVolumeList>> &envelopes() const { return _envelopes; }
    void setEnvelopes(const std::vector<std::shared_ptr<QMVolumeList>> &envelopes);
    /// Whether an envelope changes its volume or its place.
    bool isShaped() const;
    /// The gains of the left and the right channel at a frame, by both envelopes.
    std::pair<float, float> volumesAt(int64_t frame) const;
    static std::pair<float, float> volumesFor(float volume, float panning);
    /// Points at the ends of clips stay where they are.
    bool canMoveVolume(const QMVolume &volume) const;

    std::vector<std::shared_ptr<QMEffectUnit>> effects() const;
    void setEffects(const std::vector<std::shared_ptr<QMEffectUnit>> &effects);

    /// Everything that edits change together.
    QMTrackContent content() const;
    /// Takes over an edited one as one undo step, with what is selected then.
    void setContent(const QMTrackContent &content, const QMSoundSelection &selection,
                    const QString &undoName);
    std::vector<QMGap> gaps() const;
    /// Clip edits: each answers the content after it.
    void splitClip(); ///< at both ends of what is selected
    void splitClip(const QMSoundSelection &range);
    void mergeClips(const QMGap &gap); ///< on both sides of a gap
    void removeAllGaps();
    void resizeGap(const QMGap &gap, int64_t length);

    /// Wider on both sides, but not beyond the clip.
    QMSoundSelection extendSelection(const QMSoundSelection &selection, int64_t frames) const;
    /// The same, but touching clips are one: what an edit of the range may hear and fade over to.
    QMSoundSelection withSurroundings(const QMSoundSelection &selection, int64_t frames) const;
    /// The whole clip that holds the middle of what is selected, or else the nearest.
    QMSoundSelection extendedSelection() const;
    /// What effects work on: what is selected, or else the clip around it.
    QMSoundSelection selectionForEffect(const QMSoundSelection &selection) const;
    int64_t smartEditLength() const;

    // Where only some channels are selected, the others have to be copied, which takes time. A task can
    // cancel that; without one, nothing fails.

    QMTrackPiece copy() const;
    platform::Result<QMTrackPiece> copy(const QMSoundSelection &range, QMProcessing *task = nullptr) const;
    void clear();
    platform::Result<> clear(const QMSoundSelection &range, QMProcessing *task = nullptr,
                             const QString &undoName = {});
    void silence();
    platform::Result<> silence(const QMSoundSelection &range, QMProcessing *task = nullptr,
                               const QString &undoName = {});
    void crop();
    /// Takes a stretch of time out of all clips, as out of all tracks: what lies behind it comes earlier,
    /// also the track itself.
    void removeTime(const QMSoundSelection &range);
    /// Puts a piece in the place of what is selected, converted to what the track has. An empty track becomes
    /// mono or stereo like the piece, and stays at the front or at the back.
    platform::Result<> paste(const QMTrackPiece &piece, QMProcessing *task = nullptr);
    platform::Result<> paste(const QMSoundSelection &range, const QMTrackPiece &piece, QMProcessing *task,
                             const QString &undoName = {});
    /// The same for a piece that fits already: it has the quality of the selected channels. Envelopes stretch
    /// with it unless it brings some.
    platform::Result<> replace(const QMSoundSelection &range, const QMTrackPiece &piece,
                               const QString &undoName, QMProcessing *task = nullptr);

    /// A track like this with another sound, nothing of which can be undone.
    std::shared_ptr<QMTrack> duplicateWithSound(const std::shared_ptr<QMSound> &sound) const;
    std::shared_ptr<QMTrack> duplicateTrack() const;
    /// This very track when it has that quality.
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

/// Markers stay with the sound of one track: the last of those that begin first. One without sound leads only
/// where no other has any, unless it was just edited, as that may have taken its sound. Null: there are no
/// tracks.
std::shared_ptr<QMTrack> markerTrack(const std::vector<std::shared_ptr<QMTrack>> &tracks,
                                     const std::shared_ptr<const void> &edited = nullptr);
