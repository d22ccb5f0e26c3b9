#pragma once

#include "app/document/SoundContents.h"
#include "app/shell/Document.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/base/Result.h"
#include "platform/events/Notifications.h"
#include "platform/events/Threads.h"

#include <QVariantMap>
#include <functional>
#include <optional>
#include <type_traits>
#include <vector>

class QMAccessController;
class QMAudioSource;
class QMDocumentCommands;
class QMDocumentPlayback;
class QMProcessing;
class QMSettingsDialog;
class QMSound;
class QMSoundFormat;
class QMSoundQuality;
class QMTaskController;
class QMTrack;
class QMUndoManager;

/// A sound of one or more tracks, with its markers and tags.
///
/// Positions count frames of its timeline, on which each track begins at its offset; the earliest begins at
/// 0. Commands work on the current track.
///
/// It knows no view. Its window follows the signals, which come once for all that changed in an event.
class QMSoundDocument : public Document {
    Q_OBJECT
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    // --- Opening (Opening.cpp). Each document is in the list of open ones, and shows its window as soon as
    // it has its tracks.

    /// Empty, of the quality that the user wants for new ones.
    static std::shared_ptr<QMSoundDocument> newDocument();
    static std::shared_ptr<QMSoundDocument> newDocument(const QMSoundQuality &quality);
    /// Reads in the background. Null: no format knows the file.
    static std::shared_ptr<QMSoundDocument> openFile(const QString &path);
    /// The same as a new document, which has to be saved somewhere else.
    static std::shared_ptr<QMSoundDocument> openCopy(const QString &path);
    /// Not saved yet.
    static std::shared_ptr<QMSoundDocument> documentFromTracks(const Tracks &tracks, const QString &name = {},
                                                               const QVariantMap &metadata = {},
                                                               const QMMarkerList::Markers &markers = {});
    /// The same. The bits are those that it shows and is saved with; 0: those of the sound.
    static std::shared_ptr<QMSoundDocument> documentFromSound(const std::shared_ptr<QMSound> &sound,
                                                              const QString &name = {}, int bits = 0);
    /// Reads the source in the background first. Nothing comes of one that fails or is cancelled.
    static void documentFromSource(const std::shared_ptr<QMAudioSource> &source,
                                   const QMSoundQuality &quality, const QString &name = {});
    /// Tracks that are already in the file, or their mix.
    static std::shared_ptr<QMSoundDocument> documentAtPath(const QString &path, const Tracks &tracks);

    /// The one that the user works in, if it is a sound.
    static std::shared_ptr<QMSoundDocument> current();
    /// The one that a track belongs to. Null: none that is open.
    static std::shared_ptr<QMSoundDocument> withTrack(const QMTrack &track);
    bool isReady() const { return _ready; } ///< it has been read

    // --- Its tracks, in the order in which they are shown. Changes are undoable.

    const Tracks &tracks() const { return _tracks; }
    int indexOf(const std::shared_ptr<QMTrack> &track) const; ///< -1: none of its own
    std::shared_ptr<QMTrack> currentTrack() const override { return _currentTrack; }
    void setCurrentTrack(const std::shared_ptr<QMTrack> &track);
    /// At the end. It is the current one, unless it comes late and the user has gone on elsewhere.
    void addTrack(const std::shared_ptr<QMTrack> &track);
    void addTrack(const std::shared_ptr<QMTrack> &track, int index);
    /// Adds a copy in the background, converted to what this document has. The track may be another's.
    void copyTrack(const std::shared_ptr<QMTrack> &track, int index);
    /// Without its last one the document closes.
    void removeTrack(const std::shared_ptr<QMTrack> &track);
    void moveTrack(const std::shared_ptr<QMTrack> &track, int index);
    void shiftTrack(const std::shared_ptr<QMTrack> &track, int64_t frames); ///< on the timeline
    /// What comes into the place of the current track is current, with the same selection.
    void replaceTracks(const Tracks &old, const Tracks &tracks,
                       const QString &undoName = tr("Change Tracks"));
    /// Replaces all, and the markers too.
    void setTracks(const Tracks &tracks, const QMMarkerList::Markers &markers, int bits);

    /// They follow the edits of one track (markerTrack).
    const std::shared_ptr<QMMarkerList> &markers() const { return _markers; }

    // --- Editing a track: what QMTrack and the effects offer, done as a command.

    /// Runs an edit in the background, with access to the tracks and progress, as one undo step. The range is
    /// what was selected when the command was given, moved along with the edits before it. What the edit
    /// selects is shown, unless the user has selected something else by now. The document lives until it has
    /// ended, and tells on its window what failed.
    class Edit;
    void editInBackground(const std::shared_ptr<QMTrack> &track, const QString &taskName, const Edit &edit,
                          bool showsSelection = false);
    /// The same at once, for an edit that only moves references to samples. It goes to the background where
    /// others work on the tracks, and where not all channels are selected, so that samples have to be copied.
    void editAtOnce(const std::shared_ptr<QMTrack> &track, const QString &taskName, const Edit &edit,
                    bool showsSelection = false);
    /// Shows a dialog on the document's window. The function is called after OK, if the document is still
    /// open.
    using Answered = std::function<void(QMSoundDocument &document, const QVariantMap &settings)>;
    void ask(QMSettingsDialog *dialog, const Answered &answered);

    const std::shared_ptr<QMUndoManager> &undoManager() const { return _undoManager; }
    /// Whoever works on the tracks in the background asks it for access.
    const std::shared_ptr<QMAccessController> &accessController() const { return _accessController; }

    // --- Playing

    QMDocumentPlayback &playback() const { return *_playback; }
    std::shared_ptr<QMPlayer> player() const override;

    // --- What it says of itself

    int64_t length() const;
    double rate() const;
    int bytes() const;      ///< of a sample in its tracks
    int bits() const;       ///< that are shown and saved
    void setBits(int bits); ///< undoable
    QString qualityText() const;
    float beats() const; ///< a minute
    void setBeats(float beats);
    const QVariantMap &metadata() const { return _metadata; }
    void setMetadata(const QVariantMap &metadata);     ///< can't be undone
    void setUndoMetadata(const QVariantMap &metadata); ///< can be

    // --- Saving (Saving.cpp) and closing

    /// What it is saved in. Null: its format can't be written.
    const std::shared_ptr<const QMSoundFormat> &format() const { return _format; }
    void setFormat(const std::shared_ptr<const QMSoundFormat> &format) { _format = format; }
    /// Takes over the format and the changes once the document is saved, unless that was a copy.
    void saveAs(const QString &path, SaveKind kind, const SaveChoice &choice, const Answer &saved = {});
    SoundContents contents() const;
    /// Makes something else than its file, in the background and of a copy, once the edits at work are done.
    /// That may have one track only. Ends the task.
    using Export = std::function<platform::Result<>(const SoundContents &)>;
    void exportCopy(const std::shared_ptr<QMTaskController> &task, const Export &write,
                    const std::shared_ptr<QMTrack> &only = nullptr);
    /// Waits for the user to say whether a new file may take its place although its sound had to be cut off
    /// by so many decibels. A worker's.
    bool askToCutOff(double decibels);
    /// Tells of sound that had to be cut off. The peak is its highest level; 1 is the most that samples hold.
    /// No: there is none.
    bool tellIfTooLoud(float peak);
    bool isEdited() const override;
    bool isUntouched() const override;
    void close() override;

    // --- What features add when they are loaded

    /// Their commands, which are QMDocumentCommands: each document made from now on has one of these objects.
    /// A second time changes nothing.
    template <class Commands> static void addCommands() {
        [[maybe_unused]] static const bool added =
            addCommands([](QMSoundDocument &document) { return std::make_unique<Commands>(document); });
    }
    platform::CommandTarget *nextTarget() const override;
    /// What makes the windows of documents. Until a feature sets it they have none.
    using WindowMaker = std::function<QWidget *(const std::shared_ptr<QMSoundDocument> &)>;
    static void setWindowMaker(const WindowMaker &maker);

Q_SIGNALS:
    void trackAdded(const std::shared_ptr<QMTrack> &track, int index);
    void trackRemoved(const std::shared_ptr<QMTrack> &track);
    void trackMoved(const std::shared_ptr<QMTrack> &track, int index);
    void currentTrackChanged();
    void selectionChanged();
    /// Length, quality, tempo or tags.
    void changed();
    /// Views bring what is selected in the current track into view.
    void selectionWanted();
    void pasted(); ///< what is selected now

protected:
    QWidget *makeWindow() override;
    void finishWork(const Answer &finished) override;
    Writing writing(const QString &path, SaveKind kind) override;
    void askToWrite(const Answer &mayWrite) override;
    void saveWhereChosen(SaveKind kind, const Answer &saved) override;
    QString missingInFile() const override;
    void saveWholeWhereChosen(const Answer &saved) override;

private:
    struct Construction {};

public:
    explicit QMSoundDocument(Construction); ///< for make()
    ~QMSoundDocument() override;

private:
    explicit QMSoundDocument(const std::shared_ptr<QMAccessController> &accessController);
    QMSoundDocument(const std::shared_ptr<QMAccessController> &accessController,
                    const std::shared_ptr<QMUndoManager> &undoManager);
    using CommandsMaker = std::function<std::unique_ptr<QMDocumentCommands>(QMSoundDocument &)>;
    static std::vector<CommandsMaker> &commandsMakers();
    static bool addCommands(const CommandsMaker &maker);

    // Opening
    static std::shared_ptr<QMSoundDocument> make();
    bool isOpen() const;
    void begin(const Tracks &tracks, const QVariantMap &metadata);
    void keepSamplesOf(const Tracks &tracks);
    void finishReading(const QString &path, const Tracks &tracks, QVariantMap metadata);

    bool isWorking() const;
    void finishWork(size_t next, const Answer &finished);

    // Tracks
    void showAsCurrent(const std::shared_ptr<QMTrack> &track);
    void attach(const std::shared_ptr<QMTrack> &track, int index);
    int detach(const std::shared_ptr<QMTrack> &track);
    void tell(const platform::Result<> &done);
    /// With access to the tracks and progress, after all that was asked for before.
    void workInBackground(const QString &taskName, const std::function<void(QMProcessing &)> &work);
    /// What the user saw when giving a command.
    struct Given;
    std::shared_ptr<const Given> given() const;
    void startWork(const std::shared_ptr<const Given> &given);
    void stopWork();
    /// Whether the user has gone on elsewhere since the command was given that is at work.
    bool isUserElsewhere() const;
    void registerUndo(const QString &name, const platform::Job &reverse);
    void followSound(const platform::Notice &notice);
    void followSelection(const platform::Notice &notice);
    void followSwap(const platform::Notice &notice);
    void moveTimeReference(double seconds);
    void setFacts(const QVariantMap &metadata);
    void followEffects(const platform::Notice &notice);
    void followSettings(const platform::Notice &notice);
    void announceChange();

    // Saving
    /// Another one for each state of all but markers and metadata.
    using ContentNumber = std::pair<qint64, qint64>;
    /// The file that holds the document's sound as it was at some number. Its format is where the
    /// metadata comes from, too.
    struct OnDisk {
        FileState file;
        std::shared_ptr<const QMSoundFormat> format;
        ContentNumber contentNumber;
        bool isMix = false; ///< of several tracks
        SoundEncoding encoding = {};
    };
    struct Snapshot;
    ContentNumber contentNumber() const;
    QVariantMap metadataWithMarkers() const;
    SoundEncoding encoding() const; ///< in which its format writes it
    /// Lets the user choose a place and a format, which is the proposed one at first.
    void askWhereToSave(SaveKind kind, const std::shared_ptr<const QMSoundFormat> &proposed,
                        const Answer &saved);
    /// Returns what saves the document on a worker.
    Writing savingAs(const QString &path, SaveKind kind, const SaveChoice &choice);
    platform::Result<> saveNow(const QString &path, SaveKind kind, const SaveChoice &choice);
    std::optional<Snapshot> takeSnapshot(const std::shared_ptr<QMTaskController> &task);
    bool waitForEdits(const std::shared_ptr<QMTaskController> &task, const platform::Job &then);
    void takeOver(const QString &path, const SaveChoice &choice, const OnDisk &onDisk);

    const std::shared_ptr<QMAccessController> _accessController;
    const std::shared_ptr<QMUndoManager> _undoManager;
    const std::shared_ptr<QMMarkerList> _markers;
    Tracks _tracks;
    std::shared_ptr<QMTrack> _currentTrack;
    int64_t _trackChoices = 0;           ///< how often the user went to another track
    std::shared_ptr<const Given> _given; ///< to the command that is at work in the background
    QVariantMap _metadata;
    std::shared_ptr<const QMSoundFormat> _format;
    OnDisk _onDisk;
    std::vector<std::unique_ptr<QMDocumentCommands>> _commands; ///< in the order in which they are asked
    QMDocumentPlayback *_playback = nullptr;                    ///< one of them
    std::shared_ptr<QMTaskController> _reading;                 ///< its file
    bool _ready = false;
    bool _createdEmpty = false;
    bool _isCopy = false;       ///< of a file that is not the document's
    QVariantMap _firstMetadata; ///< that it began with
    /// At which the sound is that of the file with which the metadata came. None: it never was.
    std::optional<ContentNumber> _originalContent;
    qint64 _tempoChanges = 0; ///< so many of state().others changed the tempo alone
    bool _willAnnounce = false;
};

/// Answers whether it went well, or nothing when it can't fail.
class QMSoundDocument::Edit
    : public std::function<platform::Result<>(const std::shared_ptr<QMTrack> &, const QMSoundSelection &range,
                                              QMProcessing &)> {
public:
    template <class F> Edit(const F &edit) :
        function([edit](const std::shared_ptr<QMTrack> &track, const QMSoundSelection &range,
                        QMProcessing &task) -> platform::Result<> {
            if constexpr (std::is_void_v<decltype(edit(track, range, task))>) {
                edit(track, range, task);
                return {};
            } else {
                return edit(track, range, task);
            }
        }) {}
};
