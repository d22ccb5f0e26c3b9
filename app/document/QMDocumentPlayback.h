#pragma once

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMPlaybackController.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/events/Notifications.h"

#include <QCoreApplication>
#include <vector>

class QMLocalStreamer;
class QMTrack;

/// Plays a document from the play head on: what is selected, or to the end, as the user wants
/// ("QMFullSelectionPlayback", "QMEmptySelectionPlayback"). While nothing plays, the play head follows the
/// insertion point. Edits and other selections are heard while it plays, without a jump.
class QMDocumentPlayback : public QObject, public QMDocumentCommands, private QMPlaybackDelegate {
    Q_OBJECT
public:
    explicit QMDocumentPlayback(QMSoundDocument &document);
    ~QMDocumentPlayback() override;

    /// The transport: where the play head is, how loud and how fast it plays.
    QMPlaybackController &controller() { return _controller; }
    const std::shared_ptr<QMMixerPlayer> &player() const { return _player; }
    bool isPlaying() const { return _controller.isPlaying(); }
    int64_t position() const { return _controller.playerPos(); }

    void play();
    /// Only the current track, with its selected channels, from its insertion point on.
    void playFromCurrent();
    void stop();

    /// What is played now, or would be.
    QMSoundSelection range() const;
    bool isSelecting() const { return _selecting > 0; } ///< the user is about to, in any document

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
    QMSoundSelection selection() const; ///< in the track that is heard, or the current one; on the timeline
    int64_t home() const;

    void followDocument();
    void leaveInputs();
    void goOn();
    void followSelection();
    void followCurrentTrack();
    void startSelecting(const platform::Notice &);
    void stopSelecting(const platform::Notice &);

    const std::shared_ptr<QMMixerPlayer> _player;
    const std::shared_ptr<QMLocalStreamer> _streamer; ///< an input for as long as the document has sound
    QMPlaybackController _controller;
    bool _playsCurrent = false; ///< since playFromCurrent
    /// Whose selection is played: the track that was current at the start, or where the user selected since.
    std::weak_ptr<QMTrack> _heard;
    int _selecting = 0;
};
