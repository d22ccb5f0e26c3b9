#include "framework/controls/QMTrashIcon.h"

#include "platform/base/PropertyList.h"
#include "tests/support/OnScreen.h"

#include <QApplication>
#include <QDrag>
#include <QMimeData>
#include <QStringListModel>
#include <QTableView>
#include <QTest>
#include <QTimer>

namespace {

struct QMTrashIconTest : testing::Test {
    QMTrashIconTest() {
        table.setModel(&actions);
        table.resize(200, 100);
        trash.setGeometry(250, 20, 40, 40);
        window.show();
        EXPECT_TRUE(QTest::qWaitForWindowExposed(&window));
    }

    Qt::DropAction dropOnTrash(const char *format) {
        auto *rows = new QMimeData;
        rows->setData(format, *platform::writePropertyList(QVariantList{0, 2, 2, 17}));
        auto *drag = new QDrag(&table);
        drag->setMimeData(rows);
        int moves = 0;
        QTimer hand;
        QObject::connect(&hand, &QTimer::timeout, &window, [this, &moves] {
            const QPoint place = trash.geometry().center() + QPoint(++moves % 2, 0);
            QTest::mouseMove(window.windowHandle(), place);
            if (trash.isDown() || moves == 20)
                QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, place);
        });
        hand.start(20);
        return drag->exec(Qt::CopyAction | Qt::MoveAction, Qt::MoveAction);
    }

    QStringListModel actions{{"Echo", "Fade In", "Normalize", "Reverse"}};
    QWidget window;
    QTableView table{&window};
    QMTrashIcon trash{&window};
};

TEST_F(QMTrashIconTest, RemovesTheRowsThatAreDroppedOnIt) {
    if (ranOnScreen("QMTrashIconTest.*"))
        return;
    EXPECT_EQ(dropOnTrash("MOVED_ROWS_TYPE"), Qt::IgnoreAction);
    EXPECT_EQ(actions.rowCount(), 4);
    table.selectRow(2);
    EXPECT_EQ(dropOnTrash("MOVED_Action_ROWS_TYPE"), Qt::MoveAction);
    EXPECT_EQ(actions.stringList(), QStringList({"Fade In", "Reverse"}));
    EXPECT_FALSE(table.selectionModel()->hasSelection());
}

} // namespace
