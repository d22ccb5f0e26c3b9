/*
 * Checks the number that the undo manager gives to each state of the content, and that it refuses
 * to work while another thread has access to the document. Undo and redo must bring back the
 * number of the state they lead to.
 */
#include "framework/services/QMUndoManager.h"

#include "framework/services/QMAccessController.h"
#include "platform/events/Threads.h"

#include <QApplication>
#include <QMessageBox>
#include <gmock/gmock.h>
#include <set>

TEST(QMUndoManager, NumbersEachStateOfTheSound) {
    QMUndoManager undo(std::make_shared<QMAccessController>());
    undo.addForMetadata([] {});
    EXPECT_EQ(undo.contentNumber(), 0);
    // Registers itself again whenever it is undone, which gives the manager something to redo.
    const std::function<void()> change = [&] { undo.add(change); };
    std::vector<int64_t> numbers = {0};
    // Makes groups of one, three and one changes, so that numbers holds four states, from 0 to 3.
    for (int changes : {1, 3, 1}) {
        undo.breakGroup();
        while (changes-- > 0)
            change();
        numbers.push_back(undo.contentNumber());
    }
    EXPECT_EQ(std::set(numbers.begin(), numbers.end()).size(), numbers.size());
    // Walks from state 3 to 2, 1, 2, 1 and 0, whatever the number of changes in a group.
    for (const auto &[back, state] : {std::pair(true, 2), {true, 1}, {false, 2}, {true, 1}, {true, 0}}) {
        ASSERT_TRUE(back ? undo.undo() : undo.redo());
        EXPECT_EQ(undo.contentNumber(), numbers[size_t(state)]);
    }

    // Neither of these changes can be undone.
    for (const bool isAdded : {true, false}) {
        change();
        undo.breakGroup();
        const int64_t before = undo.contentNumber();
        undo.setEnabled(false);
        isAdded ? change() : undo.countContentChange();
        undo.setEnabled(true);
        EXPECT_NE(undo.contentNumber(), before);
        ASSERT_TRUE(undo.undo());
        // Undoing the first change would lead back to number 0, but the change that cannot be
        // undone is still in the content, so the state needs a new number.
        EXPECT_THAT(numbers, testing::Not(testing::Contains(undo.contentNumber())));
    }
}

TEST(QMUndoManager, RefusesWhileATaskWorksOnTheDocument) {
    const auto access = std::make_shared<QMAccessController>();
    QMUndoManager undo(access);
    int undone = 0;
    undo.add([&] { ++undone; });
    const platform::Completion working, mayEnd, ended;
    platform::async([&] {
        ASSERT_TRUE(access->access(0));
        working.finish();
        // Keeps the access until the main thread has tried both undo and redo.
        mayEnd.wait();
        access->releaseAccess();
        ended.finish();
    });
    working.wait();
    for (const auto refused : {&QMUndoManager::undo, &QMUndoManager::redo}) {
        EXPECT_FALSE((undo.*refused)());
        auto *alert = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        ASSERT_TRUE(alert);
        EXPECT_EQ(alert->text(), "Forbidden operation");
        // Closed so that the next turn finds an alert of its own.
        alert->close();
    }
    EXPECT_EQ(undone, 0);

    mayEnd.finish();
    ended.wait();
    EXPECT_TRUE(undo.undo());
    EXPECT_EQ(undone, 1);
}
