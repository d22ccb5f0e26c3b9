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
/// Positions count frames of its timeline. Each track begins at its offset, and the earliest one at 0.
/// Commands work on the current track.
///
/// The document knows no view. Its window follows the signals, each of which is emitted once for all changes
/// of an event.
class QMSoundDocument : public Document {
    Q_OBJECT
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    // --- Opening (Opening.cpp). Each document is in the list of open ones, and shows its window as soon as
    // it has its tracks.

    /// Opens an empty document, with the quality that the user chose for new ones.
    static std::shared_ptr<QMSoundDocument> newDocument();
    static std::shared_ptr<QMSoundDocument> newDocument(const QMSoundQuality &quality);
    /// Opens a file, which is read in the background. Returns null if no format knows the file.
    static std::shared_ptr<QMSoundDocument> openFile(const QString &path);
    /// Opens the content of a file as a new document, which has to be saved somewhere else.
    static std::shared_ptr<QMSoundDocument> openCopy(const QString &path);
    /// Opens a document that isn't saved yet.
    static std::shared_ptr<QMSoundDocument> documentFromTracks(const Tracks &tracks, const QString &name = {},
                                                               const QVariantMap &metadata = {},
                                                               const QMMarkerList::Markers &markers = {});
    /// Opens a document that isn't saved yet. It is shown and saved with this many bits, or with those of the
    /// sound if `bits` is 0.
    static std::shared_ptr<QMSoundDocument> documentFromSound(const std::shared_ptr<QMSound> &sound,
                                                              const QString &name = {}, int bits = 0);
    /// Reads the source in the background, and then opens it as a document. Opens nothing if reading fails or
    /// is cancelled.
    static void documentFromSource(const std::shared_ptr<QMAudioSource> &source,
                                   const QMSoundQuality &quality, const QString &name = {});
    /// Opens a document for tracks, or their mix, that are already stored in the file.
    static std::shared_ptr<QMSoundDocument> documentAtPath(const QString &path, const Tracks &tracks);

    /// Returns the document that the user works in, or null if that isn't a sound document.
    static std::shared_ptr<QMSoundDocument> current();
    bool isReady() const { return _ready; } ///< whether its file has been read

    // --- Tracks, in the order in which they are shown. Changes are undoable.

    const Tracks &tracks() const { return _tracks; }
    int indexOf(const std::shared_ptr<QMTrack> &track) const; ///< -1 for a track of another document
    std::shared_ptr<QMTrack> currentTrack() const override { return _currentTrack; }
    void setCurrentTrack(const std::shared_ptr<QMTrack> &track);
    /// Adds a track at the end and makes it the current one, unless the user has meanwhile gone to another
    /// track.
    void addTrack(const std::shared_ptr<QMTrack> &track);
    void addTrack(const std::shared_ptr<QMTrack> &track, int index);
    /// Adds a copy in the background, converted to the document's quality. The track may belong to another
    /// document.
    void copyTrack(const std::shared_ptr<QMTrack> &track, int index);
    /// Removes a track. Closes the document if that was the last one.
    void removeTrack(const std::shared_ptr<QMTrack> &track);
    void moveTrack(const std::shared_ptr<QMTrack> &track, int index);
    void shiftTrack(const std::shared_ptr<QMTrack> &track, int64_t frames); ///< on the timeline
    /// Replaces some tracks by others. The one that replaces the current track becomes current, with the same
    /// selection.
    void replaceTracks(const Tracks &old, const Tracks &tracks,
                       const QString &undoName = tr("Change Tracks"));
    /// Replaces all tracks and all markers.
    void setTracks(const Tracks &tracks, const QMMarkerList::Markers &markers, int bits);

    /// The markers follow the edits of one track (see markerTrack).
    const std::shared_ptr<QMMarkerList> &markers() const { return _markers; }

    // --- Editing a track: runs functions of QMTrack and of effects as commands.

    /// Runs an edit in the background, with access to the tracks and with progress, as one undo step. The
    /// edit gets the range that was selected when the command was given, moved along with the edits before
    /// it. What the edit selects is shown, unless the user has selected something else meanwhile. The
    /// document lives until the edit has ended, and its window tells of a failure.
    class Edit;
    void editInBackground(const std::shared_ptr<QMTrack> &track, const QString &taskName, const Edit &edit,
                          bool showsSelection = false);
    /// Runs an edit that only moves references to samples, without leaving the main thread. It still goes to
    /// the background while others work on the tracks, and if only some channels are selected, because then
    /// samples have to be copied.
    void editAtOnce(const std::shared_ptr<QMTrack> &track, const QString &taskName, const Edit &edit,
                    bool showsSelection = false);
    /// Shows a dialog on the document's window. Calls the function after OK, if the document is still open.
    using Answered = std::function<void(QMSoundDocument &document, const QVariantMap &settings)>;
    void ask(QMSettingsDialog *dialog, const Answered &answered);

    const std::shared_ptr<QMUndoManager> &undoManager() const { return _undoManager; }
    /// Grants access to the tracks to whoever works on them in the background.
    const std::shared_ptr<QMAccessController> &accessController() const { return _accessController; }

    // --- Playing

    QMDocumentPlayback &playback() const { return *_playback; }
    std::shared_ptr<QMPlayer> player() const override;

    // --- Properties

    int64_t length() const;
    double rate() const;
    int bytes() const;      ///< of each sample in the tracks
    int bits() const;       ///< the depth that is shown and saved
    void setBits(int bits); ///< undoable
    QString qualityText() const;
    float beats() const; ///< per minute
    void setBeats(float beats);
    const QVariantMap &metadata() const { return _metadata; }
    void setMetadata(const QVariantMap &metadata);     ///< can't be undone
    void setUndoMetadata(const QVariantMap &metadata); ///< undoable

    // --- Saving (Saving.cpp) and closing

    /// The format in which the document is saved, or null if its file's format can't be written.
    const std::shared_ptr<const QMSoundFormat> &format() const { return _format; }
    void setFormat(const std::shared_ptr<const QMSoundFormat> &format) { _format = format; }
    /// Saves the document. Unless that was a copy, the document then takes over the format and the changes.
    void saveWith(const QString &path, SaveKind kind, const SaveChoice &choice, const Answer &saved = ignore);
    SoundContents contents() const;
    /// Exports a copy of the document in the background, once running edits have finished. With `only`, the
    /// copy has just this track. Ends the task.
    using Export = std::function<platform::Result<>(const SoundContents &)>;
    void exportCopy(const std::shared_ptr<QMTaskController> &task, const Export &write,
                    const std::shared_ptr<QMTrack> &only = nullptr);
    /// Asks the user whether the new file may replace the old one although its sound was cut off by this many
    /// decibels. Called on a worker, which waits for the answer.
    bool askToCutOff(double decibels);
    /// Tells the user if sound had to be cut off. The peak is its highest level; samples hold at most 1.
    /// Returns false if nothing audible was cut off.
    bool tellIfTooLoud(float peak);
    bool isEdited() const override;
    bool isUntouched() const override;
    void close() override;

    // --- Extension points for features, used when they are loaded

    /// Adds a class of QMDocumentCommands. Each document made from now on has an object of it. Calling this a
    /// second time changes nothing.
    template <class Commands> static void addCommands() {
        [[maybe_unused]] static const bool added =
            addCommands([](QMSoundDocument &document) { return std::make_unique<Commands>(document); });
    }
    platform::CommandTarget *nextTarget() const override;
    /// Makes the windows of documents. Until a feature sets it, documents have none.
    using WindowMaker = std::function<QWidget *(const std::shared_ptr<QMSoundDocument> &)>;
    static void setWindowMaker(const WindowMaker &maker);

Q_SIGNALS:
    void trackAdded(const std::shared_ptr<QMTrack> &track, int index);
    void trackRemoved(const std::shared_ptr<QMTrack> &track);
    void trackMoved(const std::shared_ptr<QMTrack> &track, int index);
    void currentTrackChanged();
    void selectionChanged();
    /// Emitted when length, quality, tempo or tags have changed.
    void changed();
    /// Asks views to scroll to the selection of the current track.
    void selectionWanted();
    void pasted(); ///< the selection is the sound that was pasted

protected:
    QWidget *makeWindow() override;
    void finishWork(const Answer &finished) override;
    QString missingInFile() const override;
    void askAboutLosses(const Answer &maySave) override;
    void saveWhereChosen(SaveKind kind, const Answer &saved) override;
    void saveWholeWhereChosen(const Answer &saved) override;
    Writing prepareToWrite(const QString &path, SaveKind kind) override;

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
    /// Runs work in the background, with access to the tracks and with progress, after all work that was
    /// requested before.
    void workInBackground(const QString &taskName, const std::function<void(QMProcessing &)> &work);
    /// The selections and the current track at the moment when the user gave a command.
    struct Given;
    std::shared_ptr<const Given> given() const;
    void startWork(const std::shared_ptr<const Given> &given);
    void stopWork();
    /// Returns whether the user has selected something else or changed the track since the running command
    /// was given.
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
    /// Changes with each edit of the sound, but not with markers and metadata. Undo restores it.
    using ContentNumber = std::pair<qint64, qint64>;
    /// The file that holds the sound of the document, as it was at the content number. The metadata comes
    /// from its format, too.
    struct OnDisk {
        FileState file;
        std::shared_ptr<const QMSoundFormat> format;
        ContentNumber contentNumber;
        bool isMix = false; ///< whether the file has a mix of several tracks
        SoundEncoding encoding = {};
    };
    struct Snapshot;
    ContentNumber contentNumber() const;
    QVariantMap metadataWithMarkers() const;
    SoundEncoding encoding() const; ///< of the file that its format would write
    /// Lets the user choose a place and a format. Proposes the given format.
    void askWhereToSave(SaveKind kind, const std::shared_ptr<const QMSoundFormat> &proposed,
                        const Answer &saved);
    /// Writes the document as it is once running edits have finished. Called on a worker.
    platform::Result<> writeFile(const QString &path, SaveKind kind, const SaveChoice &choice);
    void waitForEdits(const std::shared_ptr<QMTaskController> &task, const platform::Job &then);
    void takeOver(const SaveChoice &choice, const OnDisk &onDisk);

    const std::shared_ptr<QMAccessController> _accessController;
    const std::shared_ptr<QMUndoManager> _undoManager;
    const std::shared_ptr<QMMarkerList> _markers;
    Tracks _tracks;
    std::shared_ptr<QMTrack> _currentTrack;
    int64_t _trackChoices = 0;           ///< counts how often the user went to another track
    std::shared_ptr<const Given> _given; ///< for the command that is running in the background
    QVariantMap _metadata;
    std::shared_ptr<const QMSoundFormat> _format;
    OnDisk _onDisk;
    std::vector<std::unique_ptr<QMDocumentCommands>> _commands; ///< in the order in which they are asked
    QMDocumentPlayback *_playback = nullptr;                    ///< owned by _commands
    std::shared_ptr<QMTaskController> _reading;                 ///< the task that reads its file
    bool _ready = false;
    bool _createdEmpty = false;
    bool _isCopy = false;       ///< the file that was opened doesn't belong to the document
    QVariantMap _firstMetadata; ///< with which the document was opened
    /// The content number at which the sound is the same as in the file from which the metadata came, if
    /// there is one.
    std::optional<ContentNumber> _originalContent;
    qint64 _tempoChanges = 0; ///< how many changes in state().others only changed the tempo
    bool _willAnnounce = false;
};

/// An edit of a track. It returns a Result, or void if it can't fail.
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
