#pragma once

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMPlaybackController.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/events/Notifications.h"

#include <QCoreApplication>
#include <vector>

class QMLocalStreamer;
class QMTrack;

/// Plays a document from the play head on: the selection, or everything to the end, as the user prefers
/// ("QMFullSelectionPlayback", "QMEmptySelectionPlayback"). While nothing plays, the play head follows the
/// insertion point. Edits and new selections are heard during playback, without a jump.
class QMDocumentPlayback : public QObject, public QMDocumentCommands, private QMPlaybackDelegate {
    Q_OBJECT
public:
    explicit QMDocumentPlayback(QMSoundDocument &document);
    ~QMDocumentPlayback() override;

    /// Returns the transport, which has the position of the play head, the volume and the speed.
    QMPlaybackController &controller() { return _controller; }
    const std::shared_ptr<QMMixerPlayer> &player() const { return _player; }
    bool isPlaying() const { return _controller.isPlaying(); }
    int64_t position() const { return _controller.playerPos(); }

    void play();
    /// Plays only the current track, in its selected channels, from its insertion point on.
    void playFromCurrent();
    void stop();

    /// Returns the range that is played, or that would be played now.
    QMSoundSelection range() const;
    /// Whether the user is selecting with the mouse, in any document.
    bool isSelecting() const { return _selecting > 0; }

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    void togglePause();
    void fastForward() { _controller.fastForward(); }
    void fastRewind();
    void toggleLoopPlayback();
    void insertionToPlayHead();
    void playHeadToInsertion();

    void startPlay() override;
    void stopPlay() override;
    void start(const Tracks &tracks, const QMSoundSelection &range, int64_t position);
    void setRange(const QMSoundSelection &range);
    bool loops() const;
    /// On the timeline; of the track that is heard, or else of the current one.
    QMSoundSelection selection() const;
    int64_t home() const;

    void followDocument();
    void leaveInputs();
    void goOn();
    void followSelection();
    void followCurrentTrack();
    void startSelecting(const platform::Notice &);
    void stopSelecting(const platform::Notice &);

    const std::shared_ptr<QMMixerPlayer> _player;
    /// Makes the document an input for others while it has any sound.
    const std::shared_ptr<QMLocalStreamer> _streamer;
    QMPlaybackController _controller;
    bool _playsCurrent = false; ///< whether playFromCurrent started the playback
    /// The track whose selection is played: the one that was current at the start, or in which the user has
    /// selected since.
    std::weak_ptr<QMTrack> _heard;
    int _selecting = 0;
};
