#include "framework/services/QMUndoManager.h"

#include "framework/services/QMAccessController.h"
#include "platform/events/Threads.h"

#include <QApplication>
#include <QMessageBox>
#include <gtest/gtest.h>

TEST(QMUndoManager, CountsWhatChangesTheSound) {
    QMUndoManager undo(std::make_shared<QMAccessController>());
    undo.addForMetadata([] {});
    EXPECT_EQ(undo.contentChanges(), 0);
    undo.breakGroup();

    const std::function<void()> change = [&] { undo.add(change); };
    undo.add(change);
    const qint64 saved = undo.contentChanges();
    ASSERT_TRUE(undo.undo());
    EXPECT_NE(undo.contentChanges(), saved) << "the file has the samples from before";
    undo.setEnabled(false);
    const qint64 recorded = undo.contentChanges();
    undo.add(change);
    EXPECT_NE(undo.contentChanges(), recorded) << "though it can't be undone";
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
        alert->close();
    }
    EXPECT_EQ(undone, 0);

    mayEnd.finish();
    ended.wait();
    EXPECT_TRUE(undo.undo());
    EXPECT_EQ(undone, 1);
}
