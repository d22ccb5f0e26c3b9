#include "app/shell/Document.h"

#include "app/shell/Documents.h"
#include "app/shell/OpenBehind.h"
#include "app/shell/RecentFiles.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/FileDialogs.h"
#include "platform/events/Undo.h"

#include <QEvent>
#include <QFileInfo>

using platform::CommandItem;
using platform::CommandTable;
using platform::Result;

Document::Document(const std::shared_ptr<platform::Undo> &undo) : _undo(undo) {
    _saved = state();
    connect(undo.get(), &platform::Undo::changed, this, &Document::editedChanged);
}

Document::~Document() { delete _window; }

void Document::setPath(const QString &path) {
    if (path.isEmpty() && !_path.isEmpty())
        _name = QFileInfo(_path).completeBaseName();
    _path = path.isEmpty() ? QString() : QFileInfo(path).absoluteFilePath();
    _file = FileState::of(_path);
    Q_EMIT nameChanged();
}

QString Document::displayName() const { return _path.isEmpty() ? _name : QFileInfo(_path).fileName(); }

QString Document::windowTitle() const { return displayName().replace("[*]", "[*][*]"); }

void Document::setName(const QString &name) {
    if (name.isEmpty())
        return;
    _name = name;
    Q_EMIT nameChanged();
}

QWidget *Document::window() const { return _window; }

void Document::showWindow() {
    if (!_window) {
        _window = makeWindow();
        if (!_window)
            return;
        _window->installEventFilter(this);
    }
    if (OpenBehind::isWanted())
        return OpenBehind::show(*_window);
    _window->setWindowState(_window->windowState() & ~Qt::WindowMinimized);
    _window->show();
    _window->raise();
    _window->activateWindow();
}

bool Document::eventFilter(QObject *window, QEvent *event) {
    if (window != _window || event->type() != QEvent::Close)
        return false;
    event->ignore();
    askToClose();
    return true;
}

Document::State Document::state() const { return {_undo->state(), _otherChanges}; }

void Document::setSaved(const State &state) {
    _saved = state;
    Q_EMIT editedChanged();
}

bool Document::isEdited() const { return state() != _saved; }

void Document::noteChange() {
    ++_otherChanges;
    Q_EMIT editedChanged();
}

// Saving, in the order of its steps:
//
//     saveInFile       asks whether the document's old file may go,
//     saveWhereChosen  or where the new one shall be
//     save             waits for a save that is still running, and calls prepareToWrite
//     write            writes the file on a worker
//     finishSave       makes it the document's file, unless it is a copy

void Document::saveInFile(const Answer &saved) {
    if (_path.isEmpty())
        return saveWhereChosen(SaveKind::SaveAs, saved);
    afterSaving([self = shared_from_this(), saved] {
        if (self->_file != FileState::of(self->_path))
            self->askToOverwrite(saved);
        else
            self->overwrite(saved);
    });
}

void Document::askToOverwrite(const Answer &saved) {
    const bool isThere = FileState::of(_path).exists();
    const QString what = isThere ? tr("Another program has changed the file “%1”.")
                                 : tr("The file “%1” is no longer where it was.");
    const QString then = isThere ? tr("If you save, what that program has written is lost.")
                                 : tr("Another program has moved or deleted it. If you save, there will be a "
                                      "new one in its place.");
    const auto answered = [self = shared_from_this(), saved](QMErrorPresenter::Answer answer) {
        if (answer == QMErrorPresenter::First)
            self->overwrite(saved);
        else if (answer == QMErrorPresenter::Second)
            self->saveWhereChosen(SaveKind::SaveAs, saved);
        else
            saved(false);
    };
    QMErrorPresenter::showInfo({.message = what.arg(displayName()),
                                .description = then,
                                .buttons = {tr("Save Anyway"), tr("Save As..."), tr("Cancel")}},
                               _window, answered);
}

void Document::overwrite(const Answer &saved) {
    askAboutLosses([self = shared_from_this(), saved](bool maySave) {
        maySave ? self->save(self->_path, SaveKind::Save, saved) : saved(false);
    });
}

void Document::saveWhereChosen(SaveKind kind, const Answer &saved) {
    askForPath(kind, [self = shared_from_this(), kind, saved](const QString &path) {
        path.isEmpty() ? saved(false) : self->save(path, kind, saved);
    });
}

/// Returns the title that the menu shows for the command with such a document. It ends with dots.
static QString entryTitle(Document &document, Document::SaveKind kind) {
    const bool isCopy = kind == Document::SaveKind::SaveTo;
    platform::CommandItem item = {.command = isCopy ? "saveDocumentTo:" : "saveDocumentAs:",
                                  .title =
                                      isCopy ? Document::tr("Save a Copy...") : Document::tr("Save As...")};
    document.validate(item);
    return item.title;
}

void Document::askForPath(SaveKind kind, const std::function<void(const QString &path)> &chosen) {
    auto *dialog = new platform::FilePanel(_window, entryTitle(*this, kind).remove("..."));
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDirectory(recentFolder());
    if (const QList<FileKind> kinds = fileKinds(kind); kinds.isEmpty())
        dialog->selectFile(displayName());
    else
        offerKinds(*dialog, displayName(), kinds);
    connect(dialog, &QDialog::finished, this, [dialog, chosen](int result) {
        chosen(result == QDialog::Accepted ? dialog->selectedFiles().value(0) : QString());
    });
    dialog->open();
}

void Document::save(const QString &path, SaveKind kind, const Answer &saved) {
    afterSaving([self = shared_from_this(), path, kind, saved] {
        self->write(path, kind, self->prepareToWrite(path, kind), saved);
    });
}

void Document::afterSaving(const platform::Job &job) {
    if (isSaving())
        _waiting.push_back(job);
    else
        job();
}

/// Called when a save or an export has ended. What the user wanted to save meanwhile comes first, so that the
/// window closes only afterwards. What still has to wait does so again.
void Document::runWaiting() {
    if (isSaving())
        return;
    if (std::exchange(_savesAgain, false) && isEdited())
        return saveInFile([self = shared_from_this()](bool) { self->runWaiting(); });
    for (const platform::Job &job : std::exchange(_waiting, {}))
        afterSaving(job);
}

/// Returns whether the document's file lacks the current state, or will lack it when the running save ends.
bool Document::canBeSaved() const {
    return _saving && *_saving != SaveKind::SaveTo ? state() != _written : isEdited();
}

static Result<> resultOf(const std::function<Result<>()> &writing) {
    try {
        return writing();
    } catch (...) {
        platform::reportException();
        return platform::Error::cancelled();
    }
}

/// Runs `writing` on a worker. What keeps the document alive is released on the main thread, because a
/// document must not be deleted on a worker.
static void inBackground(const Document::Writing &writing,
                         const std::function<void(const Result<> &)> &finish) {
    platform::async([writing = writing, finish = finish]() mutable {
        const Result<> written = resultOf(writing);
        writing = nullptr;
        platform::inMainAfter(0, [finish = std::exchange(finish, nullptr), written] { finish(written); });
    });
}

void Document::write(const QString &path, SaveKind kind, const Writing &writing, const Answer &saved) {
    if (isSaving())
        return afterSaving([=, self = shared_from_this()] { self->write(path, kind, writing, saved); });
    _saving = kind;
    noteStateToWrite();
    const auto file = std::make_shared<FileState>();
    const auto writeAndLook = [=] {
        const Result<> written = writing();
        *file = FileState::of(path);
        return written;
    };
    inBackground(writeAndLook, [self = shared_from_this(), path, kind, saved, file](const Result<> &written) {
        self->finishSave(path, kind, written, *file);
        const Answer goOn = [self, saved](bool isSaved) {
            self->runWaiting();
            saved(isSaved);
        };
        if (!written && !written.error().isCancelled())
            self->offerAnotherPlace(path, kind, written.error(), goOn);
        else
            goOn(bool(written));
    });
}

void Document::finishSave(const QString &path, SaveKind kind, const Result<> &written,
                          const FileState &file) {
    _saving.reset();
    if (written && kind != SaveKind::SaveTo) {
        setPath(path);
        _file = file;
        setSaved(_written);
        noteRecentFile(_path);
    } else if (written && file.isSameFile(FileState::of(_path))) {
        _file = file; // the copy has replaced the document's own file
    }
    if (!written && kind != SaveKind::SaveTo)
        _savesAgain = false; // the user has cancelled it, or is asked for another place
}

/// Offers to save elsewhere, since the disk may be full or the folder read-only.
void Document::offerAnotherPlace(const QString &path, SaveKind kind, const platform::Error &error,
                                 const Answer &saved) {
    const auto answered = [self = shared_from_this(), kind, saved](QMErrorPresenter::Answer answer) {
        if (answer == QMErrorPresenter::First)
            self->saveWhereChosen(kind == SaveKind::SaveTo ? kind : SaveKind::SaveAs, saved);
        else
            saved(false);
    };
    QMErrorPresenter::showInfo({.message = tr("“%1” could not be saved.").arg(QFileInfo(path).fileName()),
                                .description = error.text,
                                .buttons = {entryTitle(*this, kind), tr("Cancel")}},
                               _window, answered);
}

void Document::exportWith(const Writing &writing) {
    _exports++;
    inBackground(writing, [self = shared_from_this()](const Result<> &written) {
        self->_exports--;
        self->runWaiting();
        if (!written)
            QMErrorPresenter::presentError(written.error(), self->_window);
    });
}

// Closing

void Document::askToLeave(const Answer &mayLeave) {
    _leaving.push_back(mayLeave);
    const bool isAsked = _leaving.size() > 1;
    if (_window && (isAsked || isSaving() || isExporting()))
        showWindow(); // the question, or the progress, may lie behind other windows
    if (isAsked)
        return;
    finishWork([self = shared_from_this()](bool finished) {
        if (finished)
            self->afterSaving([self] { self->decideToLeave(); });
        else
            self->answerToLeave(false);
    });
}

void Document::decideToLeave() {
    if (isExporting()) {
        _waiting.push_back([self = shared_from_this()] { self->decideToLeave(); });
        return;
    }
    if (isWholeInFile()) {
        answerToLeave(true);
        return;
    }
    if (_window)
        showWindow();
    const auto decideAgain = [self = shared_from_this()](bool saved) {
        if (saved) // asks again, because there may be new changes
            self->afterSaving([self] { self->decideToLeave(); });
        else
            self->answerToLeave(false);
    };
    const bool isSaved = !isEdited();
    const auto answered = [self = shared_from_this(), decideAgain, isSaved](QMErrorPresenter::Answer answer) {
        if (answer != QMErrorPresenter::First)
            self->answerToLeave(answer == QMErrorPresenter::Second);
        else if (isSaved)
            self->saveWholeWhereChosen(decideAgain);
        else
            self->saveInFile(decideAgain);
    };
    QMErrorPresenter::showInfo(
        {.message = isSaved ? missingInFile()
                            : tr("Do you want to save the changes made to “%1”?").arg(displayName()),
         .description =
             isSaved ? tr("What it lacks is lost when you close it, unless you save all of it as well.")
                     : tr("They are lost if you don't save them."),
         .buttons = {isSaved ? tr("Save As...") : tr("Save"), tr("Don't Save"), tr("Cancel")}},
        _window, answered);
}

void Document::answerToLeave(bool mayLeave) {
    for (const Answer &answer : std::exchange(_leaving, {}))
        answer(mayLeave);
}

void Document::askToClose(const Answer &closed) {
    askToLeave([self = shared_from_this(), closed](bool mayLeave) {
        if (mayLeave)
            self->close();
        closed(mayLeave);
    });
}

void Document::close() {
    const auto self = shared_from_this();
    if (_window) {
        _window->removeEventFilter(this);
        _window->hide();
        _window->deleteLater(); // deleted later, because the call may come from the window itself
        _window = nullptr;
    }
    Documents::shared().remove(self);
    Q_EMIT closed();
}

// Commands

void Document::undo() { _undo->undo(); }
void Document::redo() { _undo->redo(); }

void Document::saveDocument() {
    if (isSaving())
        _savesAgain = true;
    else
        saveInFile(ignore);
}

void Document::saveDocumentAs() { saveWhereChosen(SaveKind::SaveAs, ignore); }
void Document::saveDocumentTo() { saveWhereChosen(SaveKind::SaveTo, ignore); }

const CommandTable &Document::commands() const {
    static const CommandTable table = CommandTable()
                                          .add("undo:", &Document::undo)
                                          .add("redo:", &Document::redo)
                                          .add("saveDocument:", &Document::saveDocument)
                                          .add("saveDocumentAs:", &Document::saveDocumentAs)
                                          .add("saveDocumentTo:", &Document::saveDocumentTo);
    return table;
}

bool Document::validate(CommandItem &item) {
    if (item.command == "undo:") {
        item.title = tr("Undo %1").arg(_undo->undoName()).trimmed();
        return _undo->canUndo();
    }
    if (item.command == "redo:") {
        item.title = tr("Redo %1").arg(_undo->redoName()).trimmed();
        return _undo->canRedo();
    }
    if (item.command == "saveDocument:")
        return canBeSaved();
    return true;
}

#include "moc_Document.cpp"
