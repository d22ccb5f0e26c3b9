#include "framework/controls/QMTableView.h"

#include "tests/support/Hands.h"

#include <QLineEdit>
#include <QSignalSpy>
#include <QStandardItemModel>

using platform::CommandState;
using platform::perform;

namespace {

struct QMTableViewTest : testing::Test {
    QMTableViewTest() {
        for (const char *name : {"Echo", "Fade In", "Normalize", "Reverse"})
            model.appendRow(new QStandardItem(name));
        table.setModel(&model);
        table.setSelectionBehavior(QAbstractItemView::SelectRows);
        table.resize(200, 200);
        activate(window);
    }

    QStandardItemModel model;
    QWidget window;
    QMTableView table{&window};
    QSignalSpy deletions{&table, &QMTableView::deleteRequested};
};

TEST_F(QMTableViewTest, AsksToDeleteTheSelectedRows) {
    QTest::keyClick(&table, Qt::Key_Delete);
    EXPECT_EQ(perform({.command = "clear:"}, &table), CommandState::Disabled);
    EXPECT_EQ(deletions.size(), 0);
    EXPECT_EQ(perform({.command = "selectAll:"}, &table), CommandState::Enabled);
    EXPECT_EQ(table.selectionModel()->selectedRows().size(), 4);
    QTest::keyClick(&table, Qt::Key_Delete);
    EXPECT_EQ(deletions.size(), 1);

    table.edit(model.index(0, 0));
    auto *name = table.findChild<QLineEdit *>();
    ASSERT_TRUE(name);
    QTest::keyClick(name, Qt::Key_Delete);
    EXPECT_EQ(name->text(), "");
    EXPECT_EQ(deletions.size(), 1) << "the key belongs to the name that is edited";
    model.clear();
    EXPECT_EQ(perform({.command = "selectAll:"}, &table), CommandState::Disabled);
}

} // namespace
