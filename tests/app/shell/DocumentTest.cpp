#include "platform/base/Errors.h"
#include "tests/app/shell/Note.h"

#include <QThread>
#include <gmock/gmock.h>

using platform::CommandState;
using testing::HasSubstr;
using testing::Not;

static CommandState ask(Document &document, const QString &command) {
    return platform::perform({.command = command}, &document);
}

TEST(Document, NamesWhatCanBeUndoneAndIsSavedAgainWhenUndoLeadsBack) {
    const auto note = Note::make();
    const auto title = [&](const QString &command) {
        platform::CommandItem item{.command = command};
        return platform::commandState(item, note.get()) == CommandState::Enabled ? item.title : "-";
    };
    EXPECT_EQ(title("undo:"), "-");
    EXPECT_FALSE(note->isEdited());
    note->write("a");
    EXPECT_EQ(title("undo:"), "Undo Typing");
    EXPECT_TRUE(note->isEdited());
    EXPECT_EQ(ask(*note, "undo:"), CommandState::Enabled);
    EXPECT_EQ(title("redo:"), "Redo Typing");
    EXPECT_FALSE(note->isEdited());
    note->noteChange();
    EXPECT_TRUE(note->isEdited());
    note->close();
}

/// Tests with a new text document whose file is written only when the test lets it.
class DocumentSave : public testing::Test {
protected:
    DocumentSave() {
        note->mayWrite = &mayWrite;
        note->chosenPath = folder.filePath("a.txt");
        note->write("first");
    }

    const QTemporaryDir folder;
    std::counting_semaphore<> mayWrite{0};
    const std::shared_ptr<Note> note = Note::make();
};

TEST_F(DocumentSave, CountsWhatIsChangedMeanwhileAsNotSaved) {
    ask(*note, "saveDocument:");
    EXPECT_EQ(ask(*note, "saveDocument:"), CommandState::Disabled) << "it is being saved";
    note->write("second");

    mayWrite.release();
    EXPECT_TRUE(comesTrue([&] { return !note->isSaving(); }));
    EXPECT_EQ(textIn(note->chosenPath), "first");
    EXPECT_EQ(note->displayName(), "a.txt");
    EXPECT_TRUE(note->isEdited());
    ask(*note, "undo:");
    EXPECT_FALSE(note->isEdited());
    note->close();
}

TEST_F(DocumentSave, SavesWhatIsChangedMeanwhileWhenTheUserAsksAgain) {
    const QString path = std::exchange(note->chosenPath, {});
    note->save(path, Document::SaveKind::SaveAs);
    note->write("second");
    EXPECT_EQ(ask(*note, "saveDocument:"), CommandState::Enabled);
    note->write("third");
    EXPECT_EQ(ask(*note, "saveDocument:"), CommandState::Enabled);
    note->window()->close();
    mayWrite.release(2); // one more is enough for all changes
    EXPECT_TRUE(comesTrue([&] { return !note->window(); })) << "nothing is asked";
    EXPECT_EQ(textIn(path), "third");
}

TEST_F(DocumentSave, WaitsForACopyThatIsBeingWritten) {
    const QString path = note->chosenPath;
    note->setPath(path);
    note->save(folder.filePath("copy.txt"), Document::SaveKind::SaveTo);
    EXPECT_EQ(ask(*note, "saveDocument:"), CommandState::Enabled) << "its own file lacks the change";
    mayWrite.release(2);
    EXPECT_TRUE(comesTrue([&] { return !note->isEdited(); }));
    EXPECT_EQ(textIn(path), "first");
    note->close();
}

TEST_F(DocumentSave, ComesToTheFrontWhenTheEditorWaitsForItToQuit) {
    note->save(note->chosenPath, Document::SaveKind::SaveAs);
    QWidget front;
    activate(front);
    Documents::shared().closeAll([](bool) {});
    EXPECT_TRUE(comesTrue([&] { return note->window()->isActiveWindow(); }));
    mayWrite.release();
    EXPECT_TRUE(comesTrue([&] { return !note->window(); }));
}

TEST_F(DocumentSave, AsksOnceWhenThereIsNoRoomForTheFile) {
    note->save(folder.filePath("missing/a.txt"), Document::SaveKind::SaveAs);
    note->write("second");
    ask(*note, "saveDocument:");
    mayWrite.release(2);
    EXPECT_EQ(answer("Save As..."), "“a.txt” could not be saved.");
    EXPECT_TRUE(comesTrue([&] { return !note->isEdited(); }));
    EXPECT_EQ(textIn(note->chosenPath), "second");
    EXPECT_FALSE(mayWrite.try_acquire());
    note->close();
}

TEST_F(DocumentSave, ClosesWithoutAnotherQuestionWhenTheUserHasFoundRoomForTheFile) {
    note->save(folder.filePath("missing/a.txt"), Document::SaveKind::SaveAs);
    note->window()->close();
    mayWrite.release(2);
    EXPECT_EQ(answer("Save As..."), "“a.txt” could not be saved.");
    EXPECT_TRUE(comesTrue([&] { return !note->window(); }));
    EXPECT_EQ(textIn(note->chosenPath), "first");
}

TEST(Document, KeepsItsFileWhenItSavesACopyAndItsChangesWhenASaveFails) {
    const QTemporaryDir folder;
    const auto note = Note::make();
    note->write("text");
    note->chosenPath = folder.filePath("copy.txt");
    ask(*note, "saveDocumentTo:");
    EXPECT_TRUE(comesTrue([&] { return !note->isSaving(); }));
    EXPECT_EQ(textIn(note->chosenPath), "text");
    EXPECT_EQ(note->path(), "");
    EXPECT_TRUE(note->isEdited());

    note->chosenPath = folder.filePath("missing/a.txt");
    ask(*note, "saveDocumentAs:");
    EXPECT_EQ(answer("Cancel"), "“a.txt” could not be saved.");
    EXPECT_EQ(note->path(), "");
    EXPECT_TRUE(note->isEdited());

    note->window()->close();
    answer("Save");
    ASSERT_TRUE(comesTrue([] { return dialogInFront(); }));
    note->chosenPath = folder.filePath("b.txt");
    answer("Save As...");
    EXPECT_TRUE(comesTrue([&] { return !note->window(); })) << "as the user wanted";
    EXPECT_EQ(textIn(note->chosenPath), "text");
}

TEST(Document, NoticesWhatOtherProgramsDoToItsFile) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.txt");
    ASSERT_TRUE(platform::writeFile(path, "old"));
    const auto note = Note::make(path);
    const auto save = [&](const QString &text) {
        note->write(text);
        ask(*note, "saveDocument:");
    };
    const auto isSaved = [&] { return !note->isSaving() && !note->isEdited(); };
    save("mine");
    EXPECT_TRUE(comesTrue(isSaved));

    ASSERT_TRUE(platform::writeFile(path, "theirs"));
    save("mine again");
    EXPECT_THAT(answer("Cancel").toStdString(), HasSubstr("changed the file “a.txt”"));
    EXPECT_EQ(textIn(path), "theirs");
    ask(*note, "saveDocument:");
    answer("Save Anyway");
    EXPECT_TRUE(comesTrue(isSaved));
    EXPECT_EQ(textIn(path), "mine again");

    ASSERT_TRUE(QFile::rename(path, folder.filePath("b.txt")));
    note->chosenPath = folder.filePath("c.txt");
    save("elsewhere");
    EXPECT_THAT(answer("Save As...").toStdString(), HasSubstr("no longer"));
    EXPECT_TRUE(comesTrue(isSaved));
    EXPECT_EQ(textIn(note->chosenPath), "elsewhere");
    EXPECT_FALSE(QFile::exists(path));
    note->close();
}

TEST(Document, AsksBeforeItsWindowClosesWithChanges) {
    const QTemporaryDir folder;
    const auto note = Note::make();
    const auto isOpen = [&] { return note->window() != nullptr; };
    note->write("text");
    note->window()->close();
    EXPECT_EQ(answer("Cancel"), "Do you want to save the changes made to “Untitled”?");
    EXPECT_TRUE(isOpen());

    note->window()->close();
    // The user wants to save, but then chooses no file.
    answer("Save");
    EXPECT_TRUE(isOpen());

    note->chosenPath = folder.filePath("a.txt");
    note->window()->close();
    answer("Save");
    EXPECT_TRUE(comesTrue([&] { return !isOpen(); }));
    EXPECT_EQ(textIn(note->chosenPath), "text");

    const auto other = Note::make();
    other->write("text");
    other->window()->close();
    answer("Don't Save");
    EXPECT_TRUE(comesTrue([&] { return !other->window(); }));
}

TEST_F(DocumentSave, EndsBeforeTheDocumentCloses) {
    note->save(note->chosenPath, Document::SaveKind::SaveAs);
    note->window()->close();
    QCoreApplication::processEvents();
    EXPECT_TRUE(note->window());
    EXPECT_FALSE(dialogInFront()) << "what is being saved needs no question";
    mayWrite.release();
    EXPECT_TRUE(comesTrue([&] { return !note->window(); }));
}

TEST(Document, ClosesWhenItsExportsHaveEnded) {
    auto note = Note::make();
    const QThread *endedOn = nullptr;
    QObject::connect(note.get(), &QObject::destroyed, [&] { endedOn = QThread::currentThread(); });
    std::counting_semaphore<> mayEnd{0};
    note->exportWith([&mayEnd, note]() -> platform::Result<> {
        mayEnd.acquire();
        return platform::errorWithText("The disk is full.");
    });
    bool allClosed = false;
    Documents::shared().closeAll([&](bool closed) { allClosed = closed; });
    QCoreApplication::processEvents();
    EXPECT_TRUE(note->window());
    note.reset();
    mayEnd.release();
    EXPECT_EQ(answer("OK"), "The disk is full.");
    EXPECT_TRUE(comesTrue([&] { return allClosed && endedOn; }));
    EXPECT_EQ(endedOn, QThread::currentThread());
}

TEST_F(DocumentSave, AsksAgainAboutWhatIsChangedWhileItIsToClose) {
    note->window()->close();
    answer("Save");
    EXPECT_TRUE(comesTrue([&] { return note->isSaving(); }));
    note->write("second");
    mayWrite.release();
    EXPECT_EQ(answer("Don't Save"), "Do you want to save the changes made to “a.txt”?");
    EXPECT_TRUE(comesTrue([&] { return !note->window(); }));
}
