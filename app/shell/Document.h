#pragma once

#include "app/shell/FileKinds.h"
#include "app/shell/FileState.h"
#include "platform/base/Result.h"
#include "platform/desktop/Commands.h"
#include "platform/events/Threads.h"

#include <QObject>
#include <QPointer>
#include <QString>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class QMPlayer;
class QMTrack;
class QWidget;

namespace platform {
class Undo;
}

/// Something that the user opens, changes, saves and closes, in a window of its own. It has the commands that
/// all documents share: undo and redo, save, save as, save a copy. Use it on the main thread.
///
/// The list of open documents (Documents.h) owns it until it closes. Work that takes longer has to own it,
/// too.
class Document : public QObject,
                 public platform::CommandTarget,
                 public std::enable_shared_from_this<Document> {
    Q_OBJECT
public:
    using Answer = std::function<void(bool)>;
    static void ignore(bool) {} ///< for those who need no answer

    explicit Document(const std::shared_ptr<platform::Undo> &undo);
    ~Document() override;

    /// Sets the file that holds the document, and remembers its current state, so that a change by another
    /// program is noticed before a save overwrites it. Therefore, call this before reading the file. An empty
    /// path means that the document has only a name, but no file any more.
    void setPath(const QString &path);
    QString path() const { return _path; }
    const FileState &file() const { return _file; }

    /// Returns the file's name or, without a file, the name that the document was given, or else "Untitled"
    /// with a number.
    QString displayName() const;
    /// Returns the same for QWidget::setWindowTitle, which would otherwise replace "[*]" in it by the mark
    /// for unsaved changes.
    QString windowTitle() const;
    void setName(const QString &name); ///< an empty name changes nothing

    /// Returns null before the document was shown, and after it was closed.
    QWidget *window() const;
    /// Makes the window if there is none yet, and brings it to the front.
    void showWindow();

    /// Identifies a state of the document. Undo leads back to an equal one. A save remembers the state with
    /// which it begins, so that changes made meanwhile count as unsaved.
    struct State {
        int64_t undoable = 0;
        int64_t others = 0;
        bool operator==(const State &) const = default;
    };
    State state() const;
    void setSaved(const State &state);
    virtual bool isEdited() const;
    /// Returns whether the document is new, and nobody has begun to work with it.
    virtual bool isUntouched() const { return false; }
    /// Returns whether the document can be closed without losing anything.
    bool isWholeInFile() const { return !isEdited() && missingInFile().isEmpty(); }
    /// Notes a change that can't be undone.
    void noteChange();

    enum class SaveKind {
        Save,   ///< in its file
        SaveAs, ///< in another file, which then becomes the document's file
        SaveTo, ///< a copy
    };
    /// Saves in the background, after a save that is still running. Tells the user if it fails.
    void save(const QString &path, SaveKind kind, const Answer &saved = ignore);
    bool isSaving() const { return _saving.has_value(); }

    /// Writes something on a worker while the user goes on working. The document lives until it has ended.
    using Writing = std::function<platform::Result<>()>;
    /// Writes something other than the document's file, such as an export, side by side with saves and other
    /// exports. Tells the user if it fails.
    void exportWith(const Writing &writing);
    bool isExporting() const { return _exports > 0; }

    /// Asks whether to save unsaved changes, after running saves and exports have finished. Answers true if
    /// everything is saved, or the user doesn't want to save it.
    void askToLeave(const Answer &mayLeave);
    /// Asks the same, and closes the document if the answer is true.
    void askToClose(const Answer &closed = ignore);
    /// Closes the document at once.
    virtual void close();

    /// Effects and palettes work on this track, and the player plays it, while the document is in front. Both
    /// may be null.
    virtual std::shared_ptr<QMTrack> currentTrack() const { return nullptr; }
    virtual std::shared_ptr<QMPlayer> player() const { return nullptr; }

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

    /// Asks whether to save when the user closes the window.
    bool eventFilter(QObject *window, QEvent *event) override;

Q_SIGNALS:
    void nameChanged();
    void editedChanged(); ///< emitted when isEdited() may have changed
    void closed();

protected:
    /// Makes the document's window, whose next command target must be the document.
    virtual QWidget *makeWindow() = 0;

    /// Finishes work such as a recording, before the user is asked whether to save. Answers false if the work
    /// should go on, so that the document stays open.
    virtual void finishWork(const Answer &finished) { finished(true); }
    /// Returns a text for the user about what the file lacks although the document is saved, or an empty text
    /// if the file has everything.
    virtual QString missingInFile() const { return {}; }

    // The parts of a save that differ between documents, in their order. Document.cpp tells all steps.

    /// Asks whether the user accepts what the document's own file can't keep.
    virtual void askAboutLosses(const Answer &maySave) { maySave(true); }
    /// Lets the user choose a place, and saves there.
    virtual void saveWhereChosen(SaveKind kind, const Answer &saved);
    /// Does the same, and proposes a format that keeps everything.
    virtual void saveWholeWhereChosen(const Answer &saved) { saveWhereChosen(SaveKind::SaveAs, saved); }
    /// Lets the user choose a place. The path is empty if the user cancelled.
    virtual void askForPath(SaveKind kind, const std::function<void(const QString &path)> &chosen);
    /// Returns the kinds of files that askForPath offers. If there are none, any name will do.
    virtual QList<FileKind> fileKinds(SaveKind) const { return {}; }
    /// Returns the function that writes the document in its current state.
    virtual Writing prepareToWrite(const QString &path, SaveKind kind) = 0;
    /// Runs a function that writes the document, after a save that is still running.
    void write(const QString &path, SaveKind kind, const Writing &writing, const Answer &saved);
    /// Called on the main thread by a Writing that had to wait: the file will have the document's state at
    /// this moment, instead of the one at the beginning of the save.
    void noteStateToWrite() { _written = state(); }

private:
    void undo();
    void redo();
    void saveDocument();
    void saveDocumentAs();
    void saveDocumentTo();
    void saveInFile(const Answer &saved);
    void askToOverwrite(const Answer &saved);
    void overwrite(const Answer &saved);
    void finishSave(const QString &path, SaveKind kind, const platform::Result<> &written,
                    const FileState &file);
    void offerAnotherPlace(const QString &path, SaveKind kind, const platform::Error &error,
                           const Answer &saved);
    void afterSaving(const platform::Job &job);
    void runWaiting();
    bool canBeSaved() const;
    void decideToLeave();
    void answerToLeave(bool mayLeave);

    const std::shared_ptr<platform::Undo> _undo;
    QString _path;
    FileState _file;
    QString _name;
    QPointer<QWidget> _window;
    int64_t _otherChanges = 0;
    State _saved;
    std::optional<SaveKind> _saving;     ///< the kind of the running save, if there is one
    State _written;                      ///< the state that the running save writes
    bool _savesAgain = false;            ///< whether the user wants to save again after the running save
    int _exports = 0;                    ///< how many exports are running
    std::vector<platform::Job> _waiting; ///< what waits for the running save, or for exports
    std::vector<Answer> _leaving;        ///< pending calls of askToLeave
};
