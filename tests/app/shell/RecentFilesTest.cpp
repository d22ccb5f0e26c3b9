#include "app/shell/RecentFiles.h"

#include "platform/desktop/Commands.h"
#include "tests/support/ComesTrue.h"

#include <QMenu>
#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(RecentFiles, AreTheLastTenAndFillTheirMenu) {
    QMenu menu;
    platform::addCommand(&menu, "Clear List", "clearRecentDocuments:");
    showRecentFilesIn(&menu);
    const auto titles = [&] {
        QStringList titles;
        for (QAction *entry : menu.actions())
            titles += entry->text();
        return titles;
    };
    for (const int number : {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 5})
        noteRecentFile(QString("/R&B/%1.wav").arg(number));
    EXPECT_EQ(recentFiles().size(), 10);
    EXPECT_THAT(recentFiles().mid(0, 3), ElementsAre("/R&B/5.wav", "/R&B/11.wav", "/R&B/10.wav"));

    noteRecentFile("/other/5.wav");
    EXPECT_TRUE(comesTrue([&] { return menu.actions().size() == 12; }));
    EXPECT_THAT(titles().mid(0, 3), ElementsAre("5.wav – /other", "5.wav – /R&&B", "11.wav"));
    EXPECT_EQ(titles().last(), "Clear List");

    EXPECT_EQ(platform::perform({.command = "clearRecentDocuments:"}), platform::CommandState::Enabled);
    EXPECT_TRUE(comesTrue([&] { return menu.actions().size() == 2; }));
    EXPECT_EQ(platform::perform({.command = "clearRecentDocuments:"}), platform::CommandState::Disabled);
}
