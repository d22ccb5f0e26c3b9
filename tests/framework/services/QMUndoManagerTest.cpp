#include "framework/services/QMUndoManager.h"

#include "framework/services/QMAccessController.h"
#include "platform/events/Threads.h"

#include <QApplication>
#include <QMessageBox>
#include <gtest/gtest.h>

TEST(QMUndoManager, KnowsWhetherOnlyMetadataChanged) {
    QMUndoManager undo(std::make_shared<QMAccessController>());
    EXPECT_TRUE(undo.onlyMetadata());
    undo.addForMetadata([] {});
    EXPECT_TRUE(undo.onlyMetadata());
    undo.breakGroup();

    const std::function<void()> change = [&] { undo.add(change); };
    undo.add(change);
    EXPECT_FALSE(undo.onlyMetadata());

    undo.setOnlyMetadata(true); // saved
    ASSERT_TRUE(undo.undo());
    EXPECT_FALSE(undo.onlyMetadata()) << "the file has the samples from before";
    undo.clear();
    EXPECT_FALSE(undo.onlyMetadata()) << "it still has";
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
