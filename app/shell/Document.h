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
#include <vector>

class QMPlayer;
class QMTrack;
class QWidget;

namespace platform {
class Undo;
}

/// What the user opens, changes, saves and closes, in a window of its own. It does the commands that all
/// documents share: undo and redo, save, save as, save a copy. The main thread's.
///
/// The list of open documents (Documents.h) holds it until it closes, and whoever works for it longer holds
/// it too.
class Document : public QObject,
                 public platform::CommandTarget,
                 public std::enable_shared_from_this<Document> {
    Q_OBJECT
public:
    using Answer = std::function<void(bool)>;

    explicit Document(const std::shared_ptr<platform::Undo> &undo);
    ~Document() override;

    /// The file that holds it, as it is now: what other programs do to it later is noticed before it is
    /// overwritten. So this comes before the file is read. Empty: there is none any more, only its name.
    void setPath(const QString &path);
    QString path() const { return _path; }
    const FileState &file() const { return _file; }

    /// The file's name; without a file the name that it was given, else "Untitled" with a number.
    QString displayName() const;
    /// The same for QWidget::setWindowTitle, which would take a "[*]" in it for the mark of changes.
    QString windowTitle() const;
    void setName(const QString &name); ///< empty: it keeps the one it has

    /// Null before it was shown, and after it was closed.
    QWidget *window() const;
    /// Makes the window if there is none yet, and brings it to the front.
    void showWindow();

    /// Where it is among its changes: equal again when undo leads back. Remembered when a save begins, so
    /// that what the user does meanwhile counts as not saved.
    struct State {
        int64_t undoable = 0;
        int64_t others = 0;
        bool operator==(const State &) const = default;
    };
    State state() const;
    void setSaved(const State &state);
    virtual bool isEdited() const;
    /// It is new, and nobody has begun to work with it.
    virtual bool isUntouched() const { return false; }
    /// Nothing gets lost when it closes.
    bool isWholeInFile() const { return !isEdited() && missingInFile().isEmpty(); }
    /// A change that can't be undone.
    void noteChange();

    enum class SaveKind {
        Save,   ///< in its file
        SaveAs, ///< in another one, which is its file from then on
        SaveTo, ///< a copy
    };
    /// Writes in the background, after a save that still runs, and tells the user what went wrong.
    void save(const QString &path, SaveKind kind, const Answer &saved = {});
    bool isSaving() const { return _isSaving; }

    /// What writes something on a worker while the user goes on.
    using Writing = std::function<platform::Result<>()>;
    /// Makes something else of the document than its file, side by side with saves and others of the kind.
    /// The user hears what went wrong.
    void exportWith(const Writing &writing);
    bool isExporting() const { return _exports > 0; }

    /// Asks whether to save what is not saved. Yes: it is, or the user doesn't want it. Waits for running
    /// saves and exports.
    void askToLeave(const Answer &mayLeave);
    /// The same, and then closes it.
    void askToClose(const Answer &closed = {});
    /// At once.
    virtual void close();

    /// What effects and palettes work on while it is in front, and what plays it. Null: there is none.
    virtual std::shared_ptr<QMTrack> currentTrack() const { return nullptr; }
    virtual std::shared_ptr<QMPlayer> player() const { return nullptr; }

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

    /// Asks when the user closes the window.
    bool eventFilter(QObject *window, QEvent *event) override;

Q_SIGNALS:
    void nameChanged();
    void editedChanged(); ///< or may have
    void closed();

protected:
    /// A window that goes on at this document as its next target.
    virtual QWidget *makeWindow() = 0;

    /// What writes the document as it is now.
    virtual Writing writing(const QString &path, SaveKind kind) = 0;
    /// For a writing that first waits for something: called on the main thread, it says that the document is
    /// written as it is at that moment.
    void noteWritten() { _written = state(); }

    /// What has to come to its end before the user can decide whether to save, such as a recording. No: it is
    /// to go on, and the document stays open.
    virtual void finishWork(const Answer &finished) { finished(true); }
    /// Asks before a save in the document's own file whether its format will do.
    virtual void askToWrite(const Answer &mayWrite) { mayWrite(true); }
    /// Tells the user how little its file holds, though it is saved. Empty: the file holds all of it.
    virtual QString missingInFile() const { return {}; }
    /// Lets the user choose where, and proposes a format that holds all of it.
    virtual void saveWholeWhereChosen(const Answer &saved) { saveWhereChosen(SaveKind::SaveAs, saved); }
    /// Lets the user choose where, and saves there.
    virtual void saveWhereChosen(SaveKind kind, const Answer &saved);
    /// What the next one offers. None: any name will do.
    virtual QList<FileKind> fileKinds(SaveKind) const { return {}; }
    /// Lets the user choose where. An empty path: the user cancelled.
    virtual void askForPath(SaveKind kind, const std::function<void(const QString &path)> &chosen);
    /// Saves in another way than writing() says. It is asked for when the save begins.
    void save(const QString &path, SaveKind kind, const std::function<Writing()> &writing,
              const Answer &saved);
    /// Answers who waits for askToLeave, if anybody does.
    void answerToLeave(bool mayLeave);

private:
    void undo();
    void redo();
    void saveDocument();
    void saveDocumentAs();
    void saveDocumentTo();
    void saveInFile(const Answer &saved);
    void askToOverwrite(const Answer &saved);
    void overwrite(const Answer &saved);
    void write(const QString &path, SaveKind kind, const Writing &writing, const Answer &saved);
    void finishSave(const QString &path, SaveKind kind, const platform::Result<> &written,
                    const FileState &file);
    void offerAnotherPlace(const QString &path, SaveKind kind, const platform::Error &error,
                           const Answer &saved);
    void whenSaved(const platform::Job &job);
    void decideToLeave();

    const std::shared_ptr<platform::Undo> _undo;
    QString _path;
    FileState _file;
    QString _name;
    QPointer<QWidget> _window;
    int64_t _otherChanges = 0;
    State _saved;
    State _written; ///< by the save that runs
    bool _isSaving = false;
    std::vector<platform::Job> _whenSaved;
    int _exports = 0; ///< that are at work
    std::vector<platform::Job> _whenExported;
    std::vector<Answer> _leaving; ///< who waits for the answer to the question that is open
};
